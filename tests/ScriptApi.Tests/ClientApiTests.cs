/*
 * Checks the Python API of the client by running short scripts through ClientScript.Run, with the
 * assertions inside the scripts. Several scripts replace a client method by passing its number and
 * a function to PyInjectionStation.CacheInjectFunction. They pass None for the same number
 * afterwards, which restores the client's own method. Scripts also destroy objects they have
 * created, so that these do not remain in the scene.
 */
namespace ScriptApi.Tests;

/// <summary>Tests the script API with all modules that the client provides.</summary>
public class ClientApiTests
{
    /// <summary>
    /// Finds the exported modules by their native __getattr__ function, and getattr then resolves
    /// each listed name, which fails for a class that cannot be loaded. The minimum counts matter
    /// because the check with all would pass on an empty list. The second entry in the __mro__ of
    /// the first class is its direct base, which all classes must share. Comparing the sets of
    /// names finds modules without classes and classes that report a wrong module.
    /// </summary>
    [Fact]
    public void EveryExportedClassCanBeImportedFromItsModule() =>
        ClientScript.Run(
            """
            import sys
            modules = [m for name, m in sorted(sys.modules.items()) if type(getattr(m, '__getattr__', None)).__name__ == 'native_function']
            classes = [getattr(module, name) for module in modules for name in dir(module)]
            assert len(modules) > 8 and len(classes) > 120, (len(modules), len(classes))
            assert all(issubclass(c, classes[0].__mro__[1]) for c in classes)
            assert {c.__module__ for c in classes} == {module.__name__ for module in modules}
            """
        );

    /// <summary>
    /// The replacement returns 'replaced' only if self is the very object that the script already
    /// holds, so a newly created wrapper would fail. The last assertion shows that the stored
    /// string survived the replacement.
    /// </summary>
    [Fact]
    public void HotFixReplacesAndRestoresClientMethod() =>
        ClientScript.Run(
            """
            from PyInjection import PyInjectionStation
            from VoskProject import VAzavizManager
            manager = VAzavizManager.get_Instance()
            manager.SetGMResultStr('own')
            PyInjectionStation.CacheInjectFunction(13, lambda self: 'replaced' if self is manager else 'wrong')
            assert manager.GetGMResultStr() == 'replaced'
            PyInjectionStation.CacheInjectFunction(13, None)
            assert manager.GetGMResultStr() == 'own'
            """
        );

    /// <summary>
    /// The scene is loaded once with the listener and once without, so exactly one entry may exist.
    /// Its second element is compared with itself, as the script does not know the new scene in
    /// advance; only the count and the former scene are really tested.
    /// </summary>
    [Fact]
    public void RemovedEventListenerIsNotCalled() =>
        ClientScript.Run(
            """
            from Engine import SceneManager
            heard = []
            def changed(former, now):
                heard.append((former, now))
            SceneManager.add_ActiveSceneChanged(changed)
            first = SceneManager.get_activeScene()
            SceneManager.LoadScene('Start')
            SceneManager.remove_ActiveSceneChanged(changed)
            SceneManager.LoadScene('Start')
            assert heard == [(first, heard[0][1])], heard
            """
        );

    /// <summary>
    /// The callback calls Update again while the outer Update is still running, after a pause that
    /// lets the clock advance. With function 200 replaced to return True, the end does not depend
    /// on particle playback. Two entries for two effects mean that the nested call neither repeats
    /// nor loses a callback.
    /// </summary>
    [Fact]
    public void EffectEndCallbackRunsOnceWhenItUpdatesEffects() =>
        ClientScript.Run(
            """
            from time import sleep
            from Engine import ParticleSystem, SceneObject
            from PyInjection import PyInjectionStation
            from VoskEngine import EffectObject, EffectObjectManager
            heard = []
            def end():
                heard.append('end')
                sleep(0.11)
                EffectObjectManager.Update()
            def play():
                thing = SceneObject('Effect')
                thing.AddComponent(ParticleSystem).main.loop = False
                return EffectObject(thing, False, end)
            effects = [play(), play()]
            PyInjectionStation.CacheInjectFunction(200, lambda effect, now: True)
            while not heard:
                EffectObjectManager.Update()
            PyInjectionStation.CacheInjectFunction(200, None)
            assert heard == ['end', 'end'], heard
            for effect in effects:
                effect.Destroy()
            """
        );

    /// <summary>The client updates all components itself, so only a few export their <c>Update</c> method to scripts.</summary>
    [Fact]
    public void ScriptsUpdateOnlySomeComponents() =>
        ClientScript.Run(
            """
            from VoskEngine import CombatMovementComponent, SandboxMovementComponent
            assert hasattr(SandboxMovementComponent, 'Update') and not hasattr(CombatMovementComponent, 'Update')
            """
        );

    /// <summary>
    /// The comparisons with is require that lookups return the same Python object as the creation
    /// did. After destruction the script still holds lamp, and its methods must answer with False
    /// or None instead of raising an error.
    /// </summary>
    [Fact]
    public void ScriptsCreateFindAndDestroyObjects() =>
        ClientScript.Run(
            """
            from Engine import Light, Object, SceneObject
            lamp = SceneObject('Lamp')
            light = lamp.AddComponent(Light)
            light.color = light.color * 0.5
            assert SceneObject.Find('Lamp') is lamp and lamp.GetComponent(Light) is light and light.color.r == 0.5
            Object.DestroyImmediate(lamp)
            assert not lamp.Exists() and SceneObject.Find('Lamp') is None and lamp.GetComponent(Light) is None
            """
        );

    /// <summary>
    /// The ray starts 5 units in front of the wall and is 10 long, so distance never prevents a hit
    /// and the mask alone decides. Raycast and RaycastAll must agree for both masks.
    /// </summary>
    [Fact]
    public void RaycastFiltersByLayerNames() =>
        ClientScript.Run(
            """
            from Engine import BoxCollider, LayerMask, Object, Physics, Ray, SceneObject
            from vosk_math import Vector3
            wall = SceneObject('Wall')
            wall.AddComponent(BoxCollider)
            wall.layer = LayerMask.NameToLayer('Terrain')
            ray = Ray(Vector3(0, 0, -5), Vector3(0, 0, 1))
            for names, hits in (['Terrain'], 1), (['UI'], 0):
                mask = LayerMask.GetMask(names)
                assert Physics.Raycast(ray, {}, 10, mask) == bool(hits) and len(Physics.RaycastAll(ray, 10, mask)) == hits
            Object.DestroyImmediate(wall)
            """
        );

    /// <summary>
    /// Assigning None drops the current profile, and the next read must supply one that is neither
    /// None nor the old profile.
    /// </summary>
    [Fact]
    public void ResettingVolumeProfileWithNoneCreatesNewProfile() =>
        ClientScript.Run(
            """
            from Engine import Object, SceneObject
            from Engine.Rendering import Volume
            volume = SceneObject('Weather').AddComponent(Volume)
            own = volume.profile
            volume.profile = None
            assert volume.profile not in (None, own)
            Object.DestroyImmediate(volume.sceneObject)
            """
        );

    /// <summary>
    /// The replacement runs inside DestroyImmediate, when the object is already being removed. It
    /// must still receive the component and reach its scene object, exactly once.
    /// </summary>
    [Fact]
    public void ReplacedDestroyCallbackCanAccessSceneObject() =>
        ClientScript.Run(
            """
            from Engine import Object, SceneObject
            from PyInjection import PyInjectionStation
            from VoskEngine import UIHeadInfoComp
            figure = SceneObject('Figure')
            head, told = figure.AddComponent(UIHeadInfoComp), []
            PyInjectionStation.CacheInjectFunction(414, lambda self: told.append((self, self.sceneObject)))
            Object.DestroyImmediate(figure)
            PyInjectionStation.CacheInjectFunction(414, None)
            assert told == [(head, figure)], told
            """
        );

    /// <summary>
    /// Every mode adds another one when it exits, so a ClearMode that simply removed modes until
    /// none was left would never return. The parameter *live lets show_next serve both as the first
    /// call without arguments and as the callback.
    /// </summary>
    [Fact]
    public void ClearModeStopsModesThatAddSuccessors() =>
        ClientScript.Run(
            """
            from Engine import Camera, SceneObject
            from VoskEngine import CameraManager, CameraPythonMode
            eye = SceneObject('Eye')
            eye.AddComponent(Camera)
            manager = eye.AddComponent(CameraManager)
            def show_next(*live):
                mode = CameraPythonMode()
                mode.exitCallback = show_next
                manager.AddMode(mode)
            show_next()
            manager.ClearMode()
            assert manager.runCameraMode is None
            SceneObject.DestroyImmediate(eye)
            """
        );

    /// <summary>
    /// The replaced function removes each listener while CheckKey is still going through them.
    /// Skipping an entry because the collection shrank, or reporting a removed one in the second
    /// call, would change the expected list of 1, 2, 3.
    /// </summary>
    [Fact]
    public void HotFixOfInputUpdateCanRemoveListeners() =>
        ClientScript.Run(
            """
            from PyInjection import PyInjectionStation
            from VoskEngine import InputManager
            told = []
            def add(id, touches):
                told.append(id)
                InputManager.RemoveTouchListener(id)
            for id in 1, 2, 3:
                InputManager.AddTouchListener(id, print)
            PyInjectionStation.CacheInjectFunction(515, lambda: True)
            PyInjectionStation.CacheInjectFunction(521, add)
            InputManager.CheckKey()
            InputManager.CheckKey()
            PyInjectionStation.CacheInjectFunction(515, None)
            PyInjectionStation.CacheInjectFunction(521, None)
            assert told == [1, 2, 3], told
            """
        );
}
