using Engine;

namespace VoskPallad;

// Ray casts into the scene: through a point on the screen as the main camera sees it, or from any position.
public static partial class UIManager
{
    /// <summary>
    /// Returns the position at which a ray through a point on the screen hits a collider, or (0, 0, 0) if it hits none.
    /// </summary>
    public static Vector3 GetRayCastPosition(float x, float y, float z, float len, string layer) =>
        Raycast(GetScreenRay(x, y, z), len, GetLayerMask(layer)).point;

    public static SceneObject? GetRayCastObj(float x, float y, float z, float len, string layer) =>
        Raycast(GetScreenRay(x, y, z), len, GetLayerMask(layer)).transform?.sceneObject;

    public static SceneObject? GetRayCastObj(float x, float y, float z, float len, string[] layers) =>
        Raycast(GetScreenRay(x, y, z), len, GetLayerMask(layers)).transform?.sceneObject;

    public static SceneObject? GetRayCastObjByRay(
        float x,
        float y,
        float z,
        float dirX,
        float dirY,
        float dirZ,
        float len,
        string layer
    ) => Raycast(new(new(x, y, z), new(dirX, dirY, dirZ)), len, GetLayerMask(layer)).transform?.sceneObject;

    static Ray GetScreenRay(float x, float y, float z) => MainCamera.ScreenPointToRay(new(x, y, z));

    static RaycastHit Raycast(Ray ray, float len, int layers) =>
        Physics.Raycast(ray, out RaycastHit hit, len, layers) ? hit : default;

    /// <summary>Returns the mask of some layers. An unknown name selects the last layer.</summary>
    static int GetLayerMask(params string[] layers) =>
        layers.Aggregate(0, (mask, name) => mask | 1 << LayerMask.NameToLayer(name));

    static Camera MainCamera => Camera.main ?? throw new InvalidOperationException("The scene has no main camera.");
}
