using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// The functions that scene editing tools call in the running game. Scripts implement them by replacing the methods with hot
/// fixes; otherwise, the methods do nothing.
/// </summary>
[ScriptApi]
public static class SceneEditorManager
{
    public static void SetActiveGameObj(SceneObject obj) => HotFix.Replaces(526, obj);

    public static SceneObject? CreateRoadPointRoot() => HotFix.Replaces(527, out SceneObject? root) ? root : null;

    public static int AddRoadPoint(Vector3 pos) => HotFix.Replaces(528, out int id, pos) ? id : 0;

    public static int GetId(SceneObject gameObject) => HotFix.Replaces(529, out int id, gameObject) ? id : 0;

    public static int AddRoadPointNoSetEdge(Vector3 pos) => HotFix.Replaces(530, out int result, pos) ? result : 0;

    public static int AddRoadPointNoSetEdge(Vector3 pos, int id) => HotFix.Replaces(530, out int result, pos, id) ? result : 0;

    public static void SetEdge(int index1, int index2) => HotFix.Replaces(531, index1, index2);

    public static void SetActiveGameObjects(SceneObject[] objs, bool is_focus) => HotFix.Replaces(532, objs, is_focus);

    public static void SetNpcMatrial(string name) => HotFix.Replaces(533, name);

    public static void SetNpcTriggerShow(string name, float[] radiusList) => HotFix.Replaces(534, name, radiusList);

    public static Vector3 GetMousePositionToWorld(float x, float y) =>
        HotFix.Replaces(535, out Vector3 position, x, y) ? position : default;
}
