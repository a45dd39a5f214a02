"""Pictures of the web server that a box loads while it starts."""
from PIL import Image, ImageDraw

from drawing import card, missing

PICTURES = {
    "welcomepic_720.png": ((1280, 720), "欢迎光临", "#23304d"),
    "welcomepic_480.png": ((720, 480), "欢迎光临", "#23304d"),
    "modules/online_h/birthday.png": ((300, 200), "生日派对", "#c05080"),
    "modules/online_h/friends.png": ((300, 200), "老友记", "#5070b0"),
    "weather/cloudy.png": ((64, 64), "云", "#6080a0"),
    "modules/logo/TV-logo.png": ((160, 60), "演示店", "#a03050"),
    "songeffect/max.bmp": ((120, 60), "最大", "#a05020"),
    "songeffect/yinxiao_1.bmp": ((120, 60), "", "#206080"),
    "songeffect/yinxiao_2.bmp": ((120, 60), "", "#206080"),
    "songeffect/yinxiao_3.bmp": ((120, 60), "", "#206080"),
    "songeffect/yinxiao_4.bmp": ((120, 60), "", "#206080"),
}


def progress_bar(path):
    """Ten frames one below the other, each a tenth fuller."""
    picture = Image.new("RGBA", (1280, 400), (0, 0, 0, 0))
    pen = ImageDraw.Draw(picture)
    for frame in range(10):
        top = frame * 40
        pen.rounded_rectangle((140, top + 12, 1140, top + 28), 8, fill="#ffffff40")
        pen.rounded_rectangle((140, top + 12, 140 + (frame + 1) * 100, top + 28), 8, fill="#ffb040")
    picture.save(path)


def fire_alarm(path):
    """The box stretches 640 x 480 pixels over its whole screen."""
    card(path, (1280, 720), "火警！请立即从安全出口离开", "#c02020")
    Image.open(path).convert("RGB").resize((640, 480), Image.LANCZOS).save(path)


def make(folder):
    if missing(folder / "web/huojing.gif", __file__):
        fire_alarm(folder / "web/huojing.gif")
    if missing(folder / "skin/Progressbar.png", __file__):
        progress_bar(folder / "skin/Progressbar.png")
    for name, (size, text, colour) in PICTURES.items():
        path = folder / "web" / name
        if missing(path, __file__):
            card(path, size, text, colour)
