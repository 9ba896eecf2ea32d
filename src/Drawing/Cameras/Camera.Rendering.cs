using Engine.Rendering;

namespace Engine;

// Rendering outside of the frame's own turn.
public sealed partial class Camera
{
    static readonly CommandBuffer commands = new() { name = "Cube map" };

    /// <summary>What was missing in pictures before the latest one.</summary>
    long missing;
    bool isWhole = true;

    /// <summary>Renders the camera once, now, whether it is running or not.</summary>
    public void Render() => CameraRendering.Render(this, canWait: false);

    internal void BeginPicture() => missing = FirstDraws.Missing;

    internal void EndPicture() => isWhole = FirstDraws.Missing == missing;

    /// <summary>
    /// A script can let a camera run for a single frame, as for an icon. What the driver was not ready for would be missing in its texture for
    /// good. Where all around is switched off or destroyed, too, there is nothing left to draw.
    /// </summary>
    void LeaveWholePicture()
    {
        if (!isWhole && this.Exists() && targetTexture.Exists() && transform.parent?.sceneObject.activeInHierarchy != false)
            Render();
    }

    /// <summary>Fills the six sides of a cube map with what is to be seen from the camera's place.</summary>
    public void RenderToCubemap(Texture cubemap)
    {
        for (int face = 0; face < 6; face++)
            RenderToCubemap(cubemap, (CubemapFace)face);
    }

    /// <summary>Fills one side of a cube map.</summary>
    public void RenderToCubemap(Texture cubemap, CubemapFace face) => RenderToCubemap(cubemap, face, canWait: false);

    /// <summary>The same; false when something is missing in the picture, for those who then try it again.</summary>
    internal bool RenderToCubemap(Texture cubemap, CubemapFace face, bool canWait)
    {
        var (targetBefore, rotationBefore, projectionBefore) = (targetTexture, transform.rotation, fixedProjection);
        var description = new RenderTextureDescription(cubemap.width, cubemap.width, GraphicsFormat.R16G16B16A16_SFloat, 24);
        var side = RenderTexture.GetTemporary(description);
        try
        {
            targetTexture = side;
            // Cube maps hold their sides upside down.
            fixedProjection = Matrix4x4.Scale(new(1f, -1f, 1f)) * Matrix4x4.Perspective(90f, 1f, nearClipPlane, farClipPlane);
            transform.rotation = FaceRotation(face);
            CameraRendering.Render(this, canWait);
            commands.Blit(side, new RenderTargetId(cubemap, 0, (int)face));
            commands.ExecuteAndClear();
            return isWhole;
        }
        finally
        {
            (targetTexture, fixedProjection) = (targetBefore, projectionBefore);
            transform.rotation = rotationBefore;
            RenderTexture.ReleaseTemporary(side);
        }
    }

    /// <summary>The pose that looks at a side of a cube, its up and right as in a cube map, though not on its head.</summary>
    internal static Quaternion FaceRotation(CubemapFace face) =>
        face switch
        {
            CubemapFace.PositiveX => Quaternion.LookRotation(Vector3.right, Vector3.up),
            CubemapFace.NegativeX => Quaternion.LookRotation(Vector3.left, Vector3.up),
            CubemapFace.PositiveY => Quaternion.LookRotation(Vector3.up, Vector3.back),
            CubemapFace.NegativeY => Quaternion.LookRotation(Vector3.down, Vector3.forward),
            CubemapFace.PositiveZ => Quaternion.identity,
            _ => Quaternion.LookRotation(Vector3.back, Vector3.up),
        };
}
