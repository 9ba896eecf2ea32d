using System.Collections;
using Engine.Rendering;

namespace Engine;

/// <summary>
/// A cubemap of the surroundings, which shiny surfaces reflect. It is rendered once after the probe is first enabled, one face
/// per frame, and then on request. A probe with a box, for example for a room, affects the objects in the box. Everything else
/// uses the most recently enabled probe without a box.
/// </summary>
[ScriptApi]
public sealed class ReflectionProbe : Component
{
    static readonly List<ReflectionProbe> enabledProbes = [];

    public float intensity = 1f;

    /// <summary>The size of a cubemap face in pixels.</summary>
    public int resolution = 128;

    /// <summary>The layers that are reflected in addition to the sky. The default is only the sky.</summary>
    public LayerMask cullingMask;
    public float nearClipPlane = 0.3f;
    public float farClipPlane = 1000f;

    /// <summary>The size of the box, which is aligned with the world axes, or zero for a probe without a box.</summary>
    public Vector3 size;

    /// <summary>The offset from the probe to the center of its box.</summary>
    public Vector3 center;

    RenderTexture? cubemap;

    internal static List<ReflectionProbe> EnabledProbes => enabledProbes;

    /// <summary>Gets the probe that affects the whole scene, or null.</summary>
    internal static ReflectionProbe? Current => enabledProbes.FindLast(static probe => probe.Exists() && !probe.HasBox);

    internal bool HasBox => size is { x: > 0f, y: > 0f, z: > 0f };

    /// <summary>Gets the cubemap, or null until it has been rendered.</summary>
    public Texture? texture => cubemap;

    /// <summary>Renders the cubemap again immediately.</summary>
    public void RenderProbe()
    {
        // Stop the first rendering if it is still in progress. Its result would be older.
        StopAllRoutines();
        for (IEnumerator faces = RenderFaces(canSkipDraws: false); faces.MoveNext(); ) { }
    }

    public override void OnEnable()
    {
        enabledProbes.Add(this);
        if (!cubemap.Exists())
            StartRoutine(RenderFaces(canSkipDraws: true));
    }

    public override void OnDisable()
    {
        enabledProbes.Remove(this);
        StopAllRoutines();
    }

    public override void OnDestroy() => Destroy(cubemap);

    /// <summary>Renders one face per frame, starting in the next frame.</summary>
    IEnumerator RenderFaces(bool canSkipDraws)
    {
        // Wait until the code that added the probe has set its properties.
        yield return null;
        var description = new RenderTextureDescription(resolution, resolution, GraphicsFormat.R16G16B16A16_SFloat, 0)
        {
            dimension = TextureDimension.Cube,
            useMipMap = true,
            mipCount = 0,
        };
        RenderTexture target =
            cubemap.Exists() && cubemap.width == resolution ? cubemap : new(description) { name = name + " reflection" };
        try
        {
            for (int face = 0; face < 6; face++)
            {
                if (face > 0)
                    yield return null;
                while (!RenderFace(target, (CubemapFace)face, canSkipDraws))
                    do yield return null;
                    while (CompilerThreads.IsBusy);
            }
            target.GenerateMips();
            (cubemap, target) = (target, cubemap!);
        }
        finally
        {
            // Destroy the old cubemap, or the new one if the probe was disabled before it was complete.
            if (target != cubemap)
                Destroy(target);
        }
    }

    /// <summary>Renders one face. Returns false if draws are missing because the driver is not ready.</summary>
    bool RenderFace(RenderTexture target, CubemapFace face, bool canSkipDraws)
    {
        var cameraObject = new SceneObject("Reflection probe camera", active: false);
        try
        {
            Camera camera = cameraObject.AddComponent<Camera>();
            camera.cameraType = CameraType.Reflection;
            camera.transform.position = transform.position;
            camera.cullingMask = cullingMask;
            camera.nearClipPlane = nearClipPlane;
            camera.farClipPlane = farClipPlane;
            return camera.RenderToCubemap(target, face, canSkipDraws);
        }
        finally
        {
            DestroyImmediate(cameraObject);
        }
    }
}
