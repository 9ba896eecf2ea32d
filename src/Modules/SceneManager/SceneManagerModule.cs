/*
 * Lets scripts work with a scene by forwarding each call to the SceneMgr they pass in; the class
 * itself holds no state. SceneMgr keeps units by ID and in a quadtree, which both queries and
 * triggers search. Moving a unit reports nothing by itself: triggers notice it only during
 * GetTriggerInfo.
 */
using Engine;
using Interpreter.Binding;

namespace Modules.SceneManager;

/// <summary>
/// The module "vosk_scene_mgr": finds the units of a scene by their position, and reports which units enter and leave triggers.
/// </summary>
[PyModule("vosk_scene_mgr")]
public static partial class SceneManagerModule
{
    [Py(Doc = "Adds a unit. Returns False if its ID is already in use.")]
    public static bool AddUnit(SceneMgr sceneMgr, UnitConfig unitConfig) => sceneMgr.Add(unitConfig);

    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(SceneMgr sceneMgr, long id) => sceneMgr.DeleteUnit(id);

    [Py(Doc = "Moves and rotates a unit.")]
    public static void UpdateUnit(SceneMgr sceneMgr, long id, Vector3 position, Vector3 direction) =>
        sceneMgr.Update(id, position, direction);

    /// <summary>
    /// Height is ignored, and the mask must be equal, not just share bits.
    /// </summary>
    [Py(Doc = "Returns the IDs of the units of a group that touch a circle.")]
    public static PyValue QueryUnit(SceneMgr sceneMgr, Vector3 position, float radius, long collideMask) =>
        sceneMgr.Query(position, radius, collideMask);

    [Py(
        Doc = "Adds a trigger. Returns False if its ID is already in use, its type is unknown or the unit to follow does not exist."
    )]
    public static bool AddTrigger(SceneMgr sceneMgr, TriggerConfig triggerConfig) => sceneMgr.Add(triggerConfig);

    /// <summary>
    /// Units still inside are not reported as leaving.
    /// </summary>
    [Py(Doc = "Removes a trigger.")]
    public static void DeleteTrigger(SceneMgr sceneMgr, long id) => sceneMgr.DeleteTrigger(id);

    /// <summary>
    /// A trigger is checked once its interval has passed since its last check: with an interval of
    /// 100 and steps of 40, on the third call, at 120.
    /// </summary>
    [Py(
        Doc = "Advances the time and returns which units have entered and left which triggers, or None if there are no triggers."
    )]
    public static PyValue GetTriggerInfo(SceneMgr sceneMgr, long deltaMs) => sceneMgr.UpdateTriggers(deltaMs);

    [Py(Doc = "Returns the shapes of all triggers.")]
    public static PyValue GetTriggerDebugInfo(SceneMgr sceneMgr) => sceneMgr.DescribeTriggers();

    [Py(Doc = "Returns the position and size of the scene.")]
    public static PyValue GetSceneDebugInfo(SceneMgr sceneMgr) => sceneMgr.Describe();
}
