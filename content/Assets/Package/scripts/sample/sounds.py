"""Listen to the wind, the water, the steps and the bell of the chapel. By the lake the music changes."""

from AK.Wwise import WwiseAudioManager, WwiseBanksManifestAsset, WwiseHelper
from Engine import Camera, SceneObject
from vosk_math import Quaternion, Vector3
from ZAZ import AkWwiseInitializationSettings

from sample import cutin
from sample.assets import load

ENTRY = {"group": "stories", "en": "What the village sounds like", "zh": "村庄之声", "place": (53, 13, 51), "turn": (-4, 50)}
EVERYWHERE = True  # also in the wide land

PATIENCE = 1  # seconds until sounds are tried again that may still be downloaded
BELL = 45  # seconds from one stroke to the next
STEP = 0.75  # metres

LAKE = Vector3(-52, 0, -24)

manager = WwiseAudioManager.get_Instance()
endless = []  # sounds that are yet to begin, and the objects that they are heard from
walk = {"place": None, "length": 0}  # of whoever looks through the camera, since the last step
bell = {"strikes": 0}
tried = {"at": 0}


def begin():
    manager.Init(
        load(WwiseHelper.get_AkInitializationSettingsAssetPath(), AkWwiseInitializationSettings),
        load(WwiseHelper.get_WwiseBanksManifestAssetPath(), WwiseBanksManifestAsset),
        load(WwiseHelper.get_WwiseGlobalPrefabAssetPath()),
    )
    endless.append(("AMB_Wind", None))
    for place in (Vector3(-20, 0, -20), Vector3(-34, 0, 8), Vector3(-30, 0, -44)):
        spot = SceneObject("Shore")
        spot.transform.position = place
        endless.append(("AMB_Water", spot))


def show():
    manager.PlaySound("AMB_Bell", SceneObject.Find("Tower"), 0, 0, None)


def tick(frame, now):
    manager.Tick()  # lets go of banks that nobody needs
    if endless and now - tried["at"] > PATIENCE:
        tried["at"] = now
        endless[:] = [sound for sound in endless if not manager.PlaySound(*sound, 0, 0, None)]
    camera = Camera.get_main()
    if not camera:
        return
    place = camera.transform.position
    # Ears turn with the head, but do not nod.
    manager.UpdateAudioListenerLocation(place, Quaternion.Euler(0, camera.transform.eulerAngles.y, 0))
    manager.SetRTPC("Height", place.y, None)
    if not cutin.is_playing():  # it has music of its own
        manager.PlayMusic("BGM_Lake" if (place - LAKE).magnitude < 45 else "BGM_Village")

    if walk["place"]:
        walk["length"] += (place - walk["place"]).magnitude
    walk["place"] = place
    if walk["length"] > STEP:
        walk["length"] = 0
        if place.y < 8:
            manager.PlaySound("EFT_Step", None, 0, 0, None)

    if now // BELL > bell["strikes"]:
        bell["strikes"] = now // BELL
        show()
