"""T begins and ends a tour of the village, on which the camera shows all that it can do.

Each stop is a function that starts something and is called once; the number beside it says after how many seconds the next one
comes. The camera goes over from each to the next wherever it is.
"""

from math import cos, pi, sin

from Engine import Camera, Input, KeyCode, SceneObject
from Engine.Tweens import Ease, PathKind
from vosk_math import Quaternion, Vector3
from VoskEngine import (
    CameraAltarOpt,
    CameraCinemachineMode,
    CameraComp,
    CameraDynamicMode,
    CameraHangUpMode,
    CameraManager,
    CameraManualMode,
    CameraModeState,
    CameraMoveMode,
    CameraOcclusionCullingMode,
    CameraPythonMode,
    CameraSandBoxMoveMode,
    CameraScaleMode,
    CameraSetPositionMode,
    CameraShake,
    CameraShakeMode,
    CameraTransverseOpt,
    CameraUtils,
    CombatCameraHelper,
    PlotMoveMode,
)

from .balloons import Balloon, paint, show
from .picking import ground, path

FORWARD, UP = Vector3(0, 0, 1), Vector3(0, 1, 0)

tour = None


def tick(frame, now):
    global tour
    if Input.GetKeyDown(KeyCode.T):
        if tour:
            tour.end()
            tour = None
        else:
            tour = Tour(now)
    if tour and not tour.go_on(frame, now):
        tour = None


class Tour:
    def __init__(self, now):
        self.camera = Camera.get_main()
        self.manager = component(self.camera.sceneObject, CameraManager)
        self.home = self.camera.transform.position, self.camera.transform.eulerAngles
        self.traveller, self.friend = Traveller(0.8, 0.3, 0.2), Traveller(0.2, 0.4, 0.8)
        self.traveller.stand(10, 2)
        self.friend.stand(14, 5)
        self.stops = iter(
            [
                (4, self.follow),
                (4, self.shake),
                (5, self.keep_both_in_view),
                (3, self.look_down),
                (2, self.leave),
                (3, self.slide),
                (3, self.zoom),
                (4, self.drag),
                (3, self.circle),
                (3, self.ride),
                (4, self.frame_a_talk),
                (3, self.fight),
                (3, self.fight_from_the_side),
                (2, self.end_the_fight),
                (7, self.tell_a_story),
                (2, self.cut),
                (3, self.fly_home),
            ]
        )
        self.next = now
        self.busy = None  # what the present stop does in each frame
        self.frame = 0

    def go_on(self, frame, now):
        """Moves on; False when the tour is over."""
        if now >= self.next:
            seconds, stop = next(self.stops, (0, None))
            if not stop:
                self.end()
                return False
            self.next += seconds  # not now: the tour takes as long on any machine
            self.busy = None
            print("Tour:", stop.__name__.replace("_", " "))
            stop()
        self.frame = frame
        if self.busy:
            self.busy(now)
        return True

    def end(self):
        self.manager.ClearMode()
        for traveller in self.traveller, self.friend:
            SceneObject.Destroy(traveller.body)

    def follow(self):
        self.traveller.walk((14, 4), (20, 6), (26, 9), (30, 13))
        self.manager.AddMode(CameraSandBoxMoveMode(self.traveller.body, Vector3(35, 0, 0), Vector3(0, -7, 9), 0.06, False))

    def shake(self):
        """Something heavy falls. Houses between the camera and the travellers are told."""
        mode = CameraShakeMode()
        mode.modeName = "Shake"
        self.manager.AddPostMode(mode)
        shake = self.traveller.body.AddComponent(CameraShake)
        shake.duration, shake.shakeCounts, shake.shakeDistance = 1.5, 9, 0.3

        watch = CameraOcclusionCullingMode([self.friend.body.transform.position], 40, 0, told_of_walls)
        watch.modeName = "Walls"
        self.manager.AddPostMode(watch)

    def keep_both_in_view(self):
        self.manager.PopPostMode("Walls")
        self.friend.walk((20, 4), (28, 6), (36, 12))
        start = Vector3(22, 22, -18)
        corners = Vector3(5, 5, -5), Vector3(40, 5, 25)
        bodies = [self.traveller.body, self.friend.body]
        tuning = [6, 0.6, 0.6, 0.4, 1, 0.4, 0.3, 0.3]
        self.manager.AddMode(CameraDynamicMode(bodies, start, *corners, Vector3(1, 0, 0), FORWARD, tuning))

    def look_down(self):
        self.manager.AddMode(CameraAltarOpt(1.5, self.traveller.body.transform, 14))

    def leave(self):
        self.manager.ChangeModeState(CameraModeState.BeforeExit)

    def slide(self):
        self.manager.AddMode(CameraTransverseOpt(2, 6))

    def zoom(self):
        here = self.camera.transform.position
        self.manager.AddMode(CameraScaleMode([here, self.friend.body.transform.position + UP], [60, 30], 2, Vector3(0, 0, 0), 4))

    def drag(self):
        """As if somebody held a stick: forward, and a little to the side."""
        here, turn = self.camera.transform.position, self.camera.transform.eulerAngles
        below = self.friend.body.transform.position
        mode = CameraManualMode(here, turn, below, [3, 40, 20, 6], [30, 30, 70, 30, 8, 25, 25, 1], 0.4)
        self.manager.AddMode(mode)
        self.busy = lambda now: mode.UpdateRotate(Vector3(0.8, 0.2, 0))

    def circle(self):
        """A script does everything itself."""
        mode = CameraPythonMode()
        mode.modeName = "circle"
        centre = self.traveller.body.transform.position

        def enter(live):
            mode.CreateModeVirtualCamera()
            mode.modeVirtualCamera.UpdateVirtualCamera(live)
            mode.modeState = CameraModeState.Update

        def update(live):
            pose = mode.modeVirtualCamera.transform
            step = 40 * self.frame
            pose.position = CameraUtils.CalculateCamerRotateAroundPosition(live.position, centre, UP, step)
            pose.eulerAngles = CameraUtils.CalculateCamerRotateAroundRotation(live.rotation, UP, step)

        def stop(live):
            mode.lastState, mode.modeState = CameraModeState.Update, CameraModeState.Stop

        mode.enterCallback, mode.updateCallback, mode.stopCallback = enter, update, stop
        self.manager.AddMode(mode)

    def ride(self):
        """The camera hangs on rails, and the manager lets it."""
        self.manager.AddMode(CameraHangUpMode())
        here = self.camera.transform.position
        points = [here + Vector3(3 * i, 2 * sin(i), 2 * i) for i in range(1, 4)]
        self.camera.transform.TweenPath(points, 3, PathKind.CatmullRom, Ease.InOutSine)

    def frame_a_talk(self):
        """A rig of its own carries the camera; no mode is needed."""
        self.manager.ClearMode()
        self.rig = SceneObject("Rig")
        rotation = SceneObject("rotation")
        rotation.transform.SetParent(self.rig.transform, False)
        for name in "StartPoint", "EndPoint", "tran":
            SceneObject(name).transform.SetParent(rotation.transform, False)
        self.rig.transform.position = self.camera.transform.position
        rotation.transform.rotation = self.camera.transform.rotation
        rig = self.rig.AddComponent(CameraComp)
        self.camera.transform.SetParent(rotation.transform.Find("tran"))
        rig.EnterDialogueMode([self.traveller.body, self.friend.body], 2.0, 35.0, 6.0, 15.0, False)

    def fight(self):
        self.traveller.stand(11, 2)
        self.friend.stand(14, 5)
        self.camera.transform.SetParent(None)
        SceneObject.Destroy(self.rig)
        helper = component(self.camera.sceneObject, CombatCameraHelper)
        place = self.traveller.body.transform.position
        helper.CreateDefaultCamera(place + Vector3(0, 9, -12), Quaternion.Euler(35, 0, 0), 30, place)
        self.shot = CameraCinemachineMode(self.camera)
        self.order("Over the shoulder")
        self.manager.AddMode(self.shot)

    def fight_from_the_side(self):
        self.order("Side")
        self.shot.LoadAndSetActiveCam()

    def end_the_fight(self):
        self.camera.GetComponent(CombatCameraHelper).ResetCinemaCamera(self.traveller.body)

    def order(self, camera):
        """As an animation does: the path, the camera, and how it follows."""
        body = self.traveller.body
        self.shot.UpdateArgs("cameras/Duel.json|{}|||1||1|0|0".format(camera), body.transform.position, [self.friend.body], body)

    def tell_a_story(self):
        chapel = ground(66, 60) + UP * 4
        views = [self.home[1], Vector3(8, 60, 0)], [Vector3(0, -6, 9), Vector3(14, -3, 8)]
        story = PlotMoveMode(self.traveller.body, chapel, *views, 3, Ease.InOutQuad, True, None, None)
        self.manager.AddMode(story)
        arrival = self.next - 5

        def wait_in_the_black(now):
            if now > arrival:
                story.SetLeaveBlacking()
                self.busy = None

        self.busy = wait_in_the_black

    def cut(self):
        self.manager.AddMode(CameraSetPositionMode(ground(30, 30) + UP * 12, Vector3(40, 200, 0), True))

    def fly_home(self):
        self.manager.AddMode(CameraMoveMode(*self.home, 2.5, Ease.InOutCubic, False, 60))


class Traveller:
    """Somebody to follow."""

    def __init__(self, *colour):
        self.body = show("Traveller", Balloon.envelope, paint(*colour), paint(0.9, 0.8, 0.6))
        self.body.transform.localScale = Vector3(0.4, 0.75, 0.4)

    def stand(self, x, z):
        self.body.transform.position = ground(x, z) + UP

    def walk(self, *places):
        self.body.transform.TweenPath([ground(x, z) + UP for x, z in places], 2.0 * len(places), PathKind.CatmullRom, Ease.Linear)


def component(thing, kind):
    return thing.GetComponent(kind) or thing.AddComponent(kind)


def told_of_walls(now, no_more):
    """Hears in each frame what stands in the way, and what has ceased to."""
    for wall in no_more or []:
        print("No longer in the way:", path(wall.transform))
