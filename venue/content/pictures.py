"""Pictures of the web server that a box loads while it starts."""
from drawing import card, missing

PICTURES = {
    "welcomepic_720.png": ((1280, 720), "欢迎光临", "#23304d"),
    "welcomepic_480.png": ((720, 480), "欢迎光临", "#23304d"),
    "modules/logo/TV-logo.png": ((160, 60), "演示店", "#a03050"),
    "songeffect/max.bmp": ((120, 60), "最大", "#a05020"),
    "songeffect/yinxiao_1.bmp": ((120, 60), "专业", "#206080"),
    "songeffect/yinxiao_2.bmp": ((120, 60), "动感", "#206080"),
    "songeffect/yinxiao_3.bmp": ((120, 60), "抒情", "#206080"),
    "songeffect/yinxiao_4.bmp": ((120, 60), "唱将", "#206080"),
}


def make(folder):
    for name, (size, text, colour) in PICTURES.items():
        path = folder / "web" / name
        if missing(path, __file__):
            card(path, size, text, colour)
