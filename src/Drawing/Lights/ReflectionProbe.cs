using System.Collections;
using Engine.Rendering;

namespace Engine;

/// <summary>
/// A picture of the surroundings in all directions, which shiny things reflect. It draws itself once, a side in each of its
/// first frames so that none of them is slow, and then when it is asked to. One with a box, such as a room, is for the things in it; of
/// those without one the probe that was enabled last serves everything else.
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

    /// <summary>The sides of the box, which stands straight in the world; 0 for a probe without one.</summary>
    public Vector3 size;

    /// <summary>The way from the probe to the middle of its box.</summary>
    public Vector3 center;

    RenderTexture? cube;

    internal static List<ReflectionProbe> Running => running;

    /// <summary>The one that serves the whole scene.</summary>
    internal static ReflectionProbe? Current => running.FindLast(static probe => probe.Exists() && !probe.HasBox);

    internal bool HasBox => size is { x: > 0f, y: > 0f, z: > 0f };

    /// <summary>The reflected picture; null until it has been drawn.</summary>
    public Texture? texture => cube;

    /// <summary>Draws the surroundings as they are now.</summary>
    public void RenderProbe()
    {
        // The first picture may not be complete yet, and would be older.
        StopAllRoutines();
        for (IEnumerator sides = DrawSides(canWait: false); sides.MoveNext(); ) { }
    }

    public override void OnEnable()
    {
        running.Add(this);
        if (!cube.Exists())
            StartRoutine(DrawSides(canWait: true));
    }

    public override void OnDisable()
    {
        running.Remove(this);
        StopAllRoutines();
    }

    public override void OnDestroy() => Destroy(cube);

    /// <summary>A side in each step, the first one left out.</summary>
    IEnumerator DrawSides(bool canWait)
    {
        // Whoever has added the probe may still set it.
        yield return null;
        var description = new RenderTextureDescription(resolution, resolution, GraphicsFormat.R16G16B16A16_SFloat, 0)
        {
            dimension = TextureDimension.Cube,
            useMipMap = true,
            mipCount = 0,
        };
        RenderTexture target =
            cube.Exists() && cube.width == resolution ? cube : new(description) { name = name + " reflection" };
        try
        {
            for (int face = 0; face < 6; face++)
            {
                if (face > 0)
                    yield return null;
                while (!DrawSide(target, (CubemapFace)face, canWait))
                    do yield return null;
                    while (CompilerThreads.IsBusy);
            }
            target.GenerateMips();
            (cube, target) = (target, cube!);
        }
        finally
        {
            // The one before, or this one when the probe has been switched off on the way.
            if (target != cube)
                Destroy(target);
        }
    }

    /// <summary>False when the driver is not ready for all that is to be seen there.</summary>
    bool DrawSide(RenderTexture target, CubemapFace face, bool canWait)
    {
        var eye = new SceneObject("Reflection probe camera", active: false);
        try
        {
            Camera camera = eye.AddComponent<Camera>();
            camera.cameraType = CameraType.Reflection;
            camera.transform.position = transform.position;
            camera.cullingMask = cullingMask;
            camera.nearClipPlane = nearClipPlane;
            camera.farClipPlane = farClipPlane;
            return camera.RenderToCubemap(target, face, canWait);
        }
        finally
        {
            DestroyImmediate(eye);
        }
    }
}
