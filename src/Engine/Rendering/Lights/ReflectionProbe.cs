using Engine.Rendering;

namespace Engine;

/// <summary>
/// A picture of the surroundings in all directions, which shiny things reflect. It draws itself once, before its first
/// frame, and then when it is asked to. The probe that was enabled last serves the whole scene.
/// </summary>
[ScriptApi]
public sealed class ReflectionProbe : Component
{
    static readonly List<ReflectionProbe> running = [];

    public float intensity = 1f;

    /// <summary>The side of the cube in pixels.</summary>
    public int resolution = 128;

    /// <summary>The layers that are reflected besides the sky; none for the sky alone.</summary>
    public LayerMask cullingMask;
    public float nearClipPlane = 0.3f;
    public float farClipPlane = 1000f;

    RenderTexture? cube;

    internal static ReflectionProbe? Current => running.Count > 0 ? running[^1] : null;

    /// <summary>The reflected picture; null until it has been drawn.</summary>
    public Texture? texture => cube;

    /// <summary>Draws the surroundings as they are now.</summary>
    public void RenderProbe()
    {
        var description = new RenderTextureDescription(resolution, resolution, GraphicsFormat.B10G11R11_UFloat, 0)
        {
            dimension = TextureDimension.Cube,
            useMipMap = true,
            mipCount = 0,
        };
        if (!cube.Exists() || cube.width != resolution)
        {
            Destroy(cube);
            cube = new RenderTexture(description) { name = name + " reflection" };
        }
        var eye = new SceneObject("Reflection probe camera", active: false);
        try
        {
            Camera camera = eye.AddComponent<Camera>();
            camera.cameraType = CameraType.Reflection;
            camera.transform.position = transform.position;
            camera.cullingMask = cullingMask;
            camera.nearClipPlane = nearClipPlane;
            camera.farClipPlane = farClipPlane;
            camera.RenderToCubemap(cube);
            cube.GenerateMips();
        }
        finally
        {
            DestroyImmediate(eye);
        }
    }

    public override void OnEnable() => running.Add(this);

    public override void Start() => RenderProbe();

    public override void OnDisable() => running.Remove(this);

    public override void OnDestroy() => Destroy(cube);
}
