"""Postcards from the village, which the menu opens: one to scratch free, one that tilts, one that glows, an album and a letter that
writes itself. Below them stands what scripts can do to the scene behind a screen.
"""

from math import sin

from Engine import Object, Resources, SceneObject, Vector2
from Engine.UI import Canvas, Image, RawImage, UISlider
from vosk_math import Vector3
from VoskEngine import VoskTween
from VoskPallad import TextureAtlasManager, UIManager
from ZAZ import EraseProgress

from sample.elements import INK, MARK, PAPER, SHADE, add, button, write

HOURS = "dawn", "morning", "noon", "storm", "evening", "night"
LETTER = """<b>Dear Mei,</b>
the lake is <color=#2F6FB0>as blue as they say</color>, and the ferryman <i>still</i> tells the story of the <size=30>enormous</size> fish.
Scratch the silver card: <color=#A02818>what you find is for you.</color>"""
PADDING = 24

screen = None


class Postcards:
    def __init__(self):
        canvas = SceneObject("Postcards").AddComponent(Canvas)
        canvas.sortingOrder = 20
        self.root = canvas.sceneObject
        self.panel = add(Image, canvas, SHADE, Vector2(1230, 860), Vector2(24, 0), corner=Vector2(0, 0.5))
        self.cards = Object.Instantiate(Resources.Load("ui/postcards/screen.json", SceneObject), self.panel.transform)
        self.tilted, self.glowing = self.find("Tilted"), self.find("Glowing").GetComponent(Image)
        write(self.place(Image, SHADE, 0, 0, 600, 50), "<b>Postcards from the lake</b>")
        self.key("Close", 1032, 0, 150, lambda: self.root.SetActive(False))
        self.add_prize()
        self.key("Dissolve", 826, 360, 150, lambda: self.dissolve(1))
        self.key("Return", 986, 360, 140, lambda: self.dissolve(0))
        self.add_album()
        self.letter = write(self.place(Image, PAPER, 0, 566, 1010, 170), "")
        self.key("Read", 1032, 566, 150, self.read)
        self.add_scene()
        self.read()

    def find(self, name):
        return self.cards.transform.Find(name).sceneObject

    def place(self, kind, colour, x, y, width, height):
        """An element so far to the right of the panel's upper left corner, and so far below it."""
        return add(kind, self.panel, colour, Vector2(width, height), Vector2(PADDING + x, -PADDING - y), corner=Vector2(0, 1))

    def key(self, text, x, y, width, act):
        key = self.place(Image, PAPER, x, y, width, 50)
        button(key).onClick.AddListener(act)
        return write(key, text)

    def add_prize(self):
        """Under the foil there is a picture. Who has found it can cover it again."""
        told = self.place(Image, SHADE, 0, 360, 260, 50)
        told = write(told, "Scratch here")
        progress = self.find("Card").GetComponent(EraseProgress)
        progress.OnProgress += lambda part: setattr(told, "text", f"{part:.0%} scratched")
        progress.OnCompleted += lambda part: setattr(told, "text", "All of it!" if part else "As new")

        def turn():
            progress.Card.Mode = 1 - progress.Card.Mode
            mode.text = ("Cover", "Scratch")[progress.Card.Mode]

        mode = self.key("Cover", 270, 360, 150, turn)

    def add_album(self):
        """Small pictures share one texture, which is seen at the right."""
        TextureAtlasManager.UsingDynamicTexture(True, 512)
        self.album = [self.place(RawImage, PAPER, i * 171, 426, 156, 104) for i in range(len(HOURS))]
        for picture, hour in zip(self.album, HOURS):
            picture.PackTexture(f"ui/postcards/{hour}.texture")
        self.atlas = self.place(RawImage, PAPER, 1032, 426, 150, 104)

    def add_scene(self):
        switches = {"Blur": UIManager.SetGaussianBlur, "Grey": lambda on: UIManager.SetBackgroundGray(on, 1, 0.7 if on else 0, -1)}
        for i, (name, switch) in enumerate(switches.items()):
            state = {"on": False}

            def turn(state=state, switch=switch):
                state["on"] = not state["on"]
                switch(state["on"])

            self.key(name, i * 160, 762, 150, turn)
        track = self.place(Image, PAPER, 330, 762, 680, 50)
        slider = track.sceneObject.AddComponent(UISlider)
        slider.handleRect = add(Image, track, INK, Vector2(14, 50), Vector2(0, 0)).rectTransform
        slider.maxValue, slider.value = 2, 1
        slider.onValueChanged.AddListener(UIManager.SetSceneBrightness)
        write(track, "Brightness")

    def dissolve(self, part):
        VoskTween.DoMaterialFloat(self.glowing.material, "_DissIntensity", part, 2)

    def read(self):
        VoskTween.DoText(self.letter, LETTER, 6)

    def tick(self, now):
        self.tilted.transform.localEulerAngles = Vector3(25 * sin(now * 0.7), 50 * sin(now), 0)
        if self.album[0].texture:
            self.atlas.texture = self.album[0].texture


def open():
    global screen
    screen = screen or Postcards()
    screen.root.SetActive(True)


def tick(frame, now):
    if screen and screen.root.activeSelf:
        screen.tick(now)
