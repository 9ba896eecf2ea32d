"""Listen to the wind, the water, your footsteps and the chapel bell. The music changes by the lake."""

from AK.Wwise import WwiseAudioManager, WwiseBanksManifestAsset, WwiseHelper
from Engine import Camera, SceneObject
from vosk_math import Quaternion, Vector3
from ZAZ import AkWwiseInitializationSettings

from sample import cutin
from sample.assets import load

ENTRY = {"group": "stories", "en": "Sounds of the village", "zh": "村庄之声", "position": (53, 13, 51), "rotation": (-4, 50)}
EVERYWHERE = True  # also in the open world

RETRY_DELAY = 1  # the seconds before sounds whose files may still be downloading are tried again
BELL_INTERVAL = 45  # the seconds between two strokes of the bell
STEP_LENGTH = 0.75  # the distance between two footsteps in meters

LAKE = Vector3(-52, 0, -24)

manager = WwiseAudioManager.get_Instance()
pending_loops = []  # looping sounds that have not started yet, and the objects that emit them
walk = {"position": None, "distance": 0}  # the last camera position, and the distance since the last footstep
bell = {"strikes": 0}
last_attempt = {"time": 0}


def begin():
    manager.Init(
        load(WwiseHelper.get_AkInitializationSettingsAssetPath(), AkWwiseInitializationSettings),
        load(WwiseHelper.get_WwiseBanksManifestAssetPath(), WwiseBanksManifestAsset),
        load(WwiseHelper.get_WwiseGlobalPrefabAssetPath()),
    )
    pending_loops.append(("AMB_Wind", None))
    for position in (Vector3(-20, 0, -20), Vector3(-34, 0, 8), Vector3(-30, 0, -44)):
        emitter = SceneObject("Shore")
        emitter.transform.position = position
        pending_loops.append(("AMB_Water", emitter))


def show():
    manager.PlaySound("AMB_Bell", SceneObject.Find("Tower"), 0, 0, None)


def tick(frame, now):
    manager.Tick()  # unloads unused sound banks
    if pending_loops and now - last_attempt["time"] > RETRY_DELAY:
        last_attempt["time"] = now
        pending_loops[:] = [sound for sound in pending_loops if not manager.PlaySound(*sound, 0, 0, None)]
    camera = Camera.get_main()
    if not camera:
        return
    position = camera.transform.position
    # The listener turns with the camera but stays upright.
    manager.UpdateAudioListenerLocation(position, Quaternion.Euler(0, camera.transform.eulerAngles.y, 0))
    manager.SetRTPC("Height", position.y, None)
    if not cutin.is_playing():  # The fire scene has its own music.
        manager.PlayMusic("BGM_Lake" if (position - LAKE).magnitude < 45 else "BGM_Village")

    if walk["position"]:
        walk["distance"] += (position - walk["position"]).magnitude
    walk["position"] = position
    if walk["distance"] > STEP_LENGTH:
        walk["distance"] = 0
        if position.y < 8:
            manager.PlaySound("EFT_Step", None, 0, 0, None)

    if now // BELL_INTERVAL > bell["strikes"]:
        bell["strikes"] = now // BELL_INTERVAL
        show()
