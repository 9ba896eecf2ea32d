using Engine;
using Interpreter.Binding;

namespace Modules.SceneManager;

/// <summary>
/// The module "vosk_scene_mgr": finds the units of a scene by their position, and reports which units enter and leave triggers.
/// </summary>
[PyModule("vosk_scene_mgr")]
public static partial class SceneManagerModule
{
    [Py(Doc = "Adds a unit; False when its id is taken.")]
    public static bool AddUnit(SceneMgr sceneMgr, UnitConfig unitConfig) => sceneMgr.Add(unitConfig);

    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(SceneMgr sceneMgr, long id) => sceneMgr.DeleteUnit(id);

    [Py(Doc = "Moves and turns a unit.")]
    public static void UpdateUnit(SceneMgr sceneMgr, long id, Vector3 position, Vector3 direction) =>
        sceneMgr.Update(id, position, direction);

    [Py(Doc = "The ids of the units of a group that touch a circle.")]
    public static PyValue QueryUnit(SceneMgr sceneMgr, Vector3 position, float radius, long collideMask) =>
        sceneMgr.Query(position, radius, collideMask);

    [Py(Doc = "Adds a trigger; False when its id is taken, its type unknown or the unit that it follows missing.")]
    public static bool AddTrigger(SceneMgr sceneMgr, TriggerConfig triggerConfig) => sceneMgr.Add(triggerConfig);

    [Py(Doc = "Removes a trigger.")]
    public static void DeleteTrigger(SceneMgr sceneMgr, long id) => sceneMgr.DeleteTrigger(id);

    [Py(Doc = "Lets time pass and tells which units have entered and left which triggers; None without triggers.")]
    public static PyValue GetTriggerInfo(SceneMgr sceneMgr, long deltaMs) => sceneMgr.UpdateTriggers(deltaMs);

    [Py(Doc = "The shapes of all triggers.")]
    public static PyValue GetTriggerDebugInfo(SceneMgr sceneMgr) => sceneMgr.DescribeTriggers();

    [Py(Doc = "The extent of the scene.")]
    public static PyValue GetSceneDebugInfo(SceneMgr sceneMgr) => sceneMgr.Describe();
}
