using Engine;

namespace VoskPallad;

// Ray casts into the scene: through a point on the screen as the main camera sees it, or from any position.
public static partial class UIManager
{
    /// <summary>
    /// Returns the position at which a ray through a point on the screen hits a collider, or (0, 0, 0) if it hits none.
    /// </summary>
    public static Vector3 GetRayCastPosition(float x, float y, float z, float len, string layer) =>
        Find(Through(x, y, z), len, MaskOf(layer)).point;

    public static SceneObject? GetRayCastObj(float x, float y, float z, float len, string layer) =>
        Find(Through(x, y, z), len, MaskOf(layer)).transform?.sceneObject;

    public static SceneObject? GetRayCastObj(float x, float y, float z, float len, string[] layers) =>
        Find(Through(x, y, z), len, MaskOf(layers)).transform?.sceneObject;

    public static SceneObject? GetRayCastObjByRay(
        float x,
        float y,
        float z,
        float dirX,
        float dirY,
        float dirZ,
        float len,
        string layer
    ) => Find(new(new(x, y, z), new(dirX, dirY, dirZ)), len, MaskOf(layer)).transform?.sceneObject;

    static Ray Through(float x, float y, float z) => MainCamera.ScreenPointToRay(new(x, y, z));

    static RaycastHit Find(Ray ray, float len, int layers) =>
        Physics.Raycast(ray, out RaycastHit hit, len, layers) ? hit : default;

    /// <summary>Returns the mask of some layers. An unknown name selects the last layer.</summary>
    static int MaskOf(params string[] layers) => layers.Aggregate(0, (mask, name) => mask | 1 << LayerMask.NameToLayer(name));

    static Camera MainCamera => Camera.main ?? throw new InvalidOperationException("The scene has no main camera.");
}
