"""What the guest reads on a picture, and what it must not."""
import io
import pathlib
import sys
import unittest

from PIL import Image, ImageDraw, ImageFilter

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parents[2] / "venue"))
import reader  # noqa: E402

SIZE = (900, 300)


def picture(*texts, size=20, ink="white", ground="#203050", **style):
    image = Image.new("RGB", SIZE, ground)
    for place, text in texts:
        ImageDraw.Draw(image).text(place, text, font=reader.font(size), fill=ink, anchor="lm", **style)
    return image


def find(image, text, best=False):
    return reader.find(image.tobytes("raw", "BGRX"), SIZE, text, (0, 0, *SIZE), best)


class Reading(unittest.TestCase):
    def check(self, image, there, not_there, about=""):
        self.assertEqual([text for text in there if not find(image, text)], [], f"missed {about}")
        self.assertEqual([text for text in not_there if find(image, text)], [], f"made up {about}")

    def test_sizes_and_colours(self):
        for size, ink, ground in ((12, "white", "black"), (14, "#787878", "#28203c"), (16, "black", "white"),
                                  (19, "#d02020", "#505050"), (24, "#404040", "#ffb040"), (37, "yellow", "blue"),
                                  (58, "white", "#a04060")):
            self.check(picture(((20, 80), "已点 38 首 1/5"), ((20, 200), "Paper Moon 未付 ¥60.50"), size=size, ink=ink, ground=ground),
                       ("已点 38 首", "1/5", "Paper Moon", "未付 ¥60.50"),
                       ("已点 33", "已点 88", "已点 3", "8 首", "己点", "1/6", "Paper Noon", "末付", "¥80.50", "¥60.5"), size)

    def test_too_dim_for_guests(self):
        self.check(picture(((20, 80), "本场最热"), ink="#787878", ground="#6c6c70"), (), ("本场最热",))

    def test_a_character_is_no_part_of_another(self):
        self.check(picture(((20, 80), "目 三 太 田 间 0"), size=24), "目三太田间0", "日二大口十门1")

    def test_packed_soft_and_outlined(self):
        plain = picture(((20, 80), "支付成功 128元"), size=26)
        packed = io.BytesIO()
        plain.save(packed, "JPEG", quality=85)
        moved = plain.transform(SIZE, Image.AFFINE, (1, 0, 0.5, 0, 1, 0.5), Image.BILINEAR)
        outlined = Image.effect_noise(SIZE, 60).filter(ImageFilter.GaussianBlur(2)).convert("RGB")
        ImageDraw.Draw(outlined).text((20, 80), "支付成功 128元", font=reader.font(36), stroke_width=3, stroke_fill="black")
        for name, image in (("packed", Image.open(packed)), ("moved", moved), ("outlined", outlined)):
            self.check(image, ("支付成功", "128元"), ("支付失败", "123元"), name)

    def test_a_long_text_goes_on_in_the_next_line(self):
        image = picture(((100, 80), "您的订单已经提交，请"), ((100, 108), "稍候片刻"), ((100, 250), "再试"))
        self.check(image, ("已经提交，请稍候",), ("已经提交，请再试",))

    def test_where_to_tap(self):
        image = picture(((100, 40), "歌名点歌"), ((400, 40), "删除"), ((100, 140), "旧车站"), ((400, 140), "删除"), ((100, 240), "点歌"))
        for text, (x, y) in (("点歌", (120, 240)), ("删除", (420, 40)), ("旧车站 ... 删除", (420, 140))):
            found = find(image, text, best=True)
            self.assertLess(abs(found[0] - x) + abs(found[1] - y), 6, text)
        self.check(image, (), ("旧车站 删除", "删除 ... 旧车站"))


unittest.main()
