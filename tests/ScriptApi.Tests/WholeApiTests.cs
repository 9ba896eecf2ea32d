/*
 * Binds the script API and runs one long Python script against it, covering imports, a replaced
 * method, an event, components and scene objects in turn. The parts share one interpreter session,
 * so each undoes what it sets up: the replacement is taken out, the handler removed and the lamp
 * destroyed.
 */
using Engine;
using Tests.Scripts;

namespace ScriptApi.Tests;

/// <summary>The script API as a script finds it in the client.</summary>
public class WholeApiTests
{
    /// <summary>
    /// Exported modules are recognised by a __getattr__ of type native_function, and the minimum
    /// counts keep the checks from passing on empty lists. Their classes must share the base class
    /// that comes second in the first class's __mro__.
    /// </summary>
    [Fact]
    public void AScriptUsesAllOfIt() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            VAzavizBinder.Bind();
            // Slot 13 stands for GetGMResultStr here: the lambda gets the manager as self, and
            // None in the slot brings back the method's own body. The scene is loaded twice but
            // heard must hold one entry, since the handler is removed in between. Its second item
            // is compared with itself, so only the count and the former scene are checked.
            Python.Execute(
                """
                import sys

                # Every exported class can be imported, from every module.
                modules = [m for name, m in sorted(sys.modules.items()) if type(getattr(m, '__getattr__', None)).__name__ == 'native_function']
                classes = [getattr(module, name) for module in modules for name in dir(module)]
                assert len(modules) > 8 and len(classes) > 120, (len(modules), len(classes))
                assert all(issubclass(c, classes[0].__mro__[1]) for c in classes)
                assert {c.__module__ for c in classes} == {module.__name__ for module in modules}

                # A method of the client is replaced and gets its own body back.
                from PyInjection import PyInjectionStation
                from VoskProject import VAzavizManager
                manager = VAzavizManager.get_Instance()
                manager.SetGMResultStr('own')
                PyInjectionStation.CacheInjectFunction(13, lambda self: 'replaced' if self is manager else 'wrong')
                assert manager.GetGMResultStr() == 'replaced'
                PyInjectionStation.CacheInjectFunction(13, None)
                assert manager.GetGMResultStr() == 'own'

                # An event is heard, and no more after leaving it.
                from Engine import AsyncOperation, SceneManager, Scene, SceneObject, Light, Object
                heard = []
                def changed(former, now):
                    heard.append((former, now))
                SceneManager.add_ActiveSceneChanged(changed)
                first = SceneManager.get_activeScene()
                SceneManager.LoadScene('Start')
                SceneManager.remove_ActiveSceneChanged(changed)
                SceneManager.LoadScene('Start')
                assert heard == [(first, heard[0][1])], heard

                # Components have their turn from the client. Some of them scripts also move on themselves.
                from VoskEngine import CombatMovementComponent, SandboxMovementComponent
                assert hasattr(SandboxMovementComponent, 'Update') and not hasattr(CombatMovementComponent, 'Update')

                # Objects are made, found and destroyed.
                lamp = SceneObject('Lamp')
                light = lamp.AddComponent(Light)
                light.color = light.color * 0.5
                assert SceneObject.Find('Lamp') is lamp and lamp.GetComponent(Light) is light and light.color.r == 0.5
                Object.DestroyImmediate(lamp)
                assert not lamp.Exists() and SceneObject.Find('Lamp') is None
                """
            );
        });
}
