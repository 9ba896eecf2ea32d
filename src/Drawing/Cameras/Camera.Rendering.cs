using Engine.Rendering;

namespace Engine;

// Rendering outside of the regular frame step, and into cubemaps.
public sealed partial class Camera
{
    static readonly CommandBuffer cubemapCommands = new() { name = "Cube map" };

    /// <summary>The value of <see cref="DriverWarmUp.MissingDraws"/> before the camera's latest frame.</summary>
    long missingBefore;
    bool isComplete = true;

    /// <summary>Renders the camera once, immediately, even if it is disabled.</summary>
    public void Render() => CameraRendering.Render(this, canSkip: false);

    internal void BeginRendering() => missingBefore = DriverWarmUp.MissingDraws;

    internal void EndRendering() => isComplete = DriverWarmUp.MissingDraws == missingBefore;

    /// <summary>
    /// Renders the target texture again if draws were missing in the last frame. A script can enable a camera for a single frame,
    /// for example for an icon, whose texture would otherwise stay incomplete. Does nothing if the parent object is inactive or
    /// destroyed, because there is nothing left to draw.
    /// </summary>
    void CompleteTargetTexture()
    {
        if (!isComplete && this.Exists() && targetTexture.Exists() && transform.parent?.sceneObject.activeInHierarchy != false)
            Render();
    }

    /// <summary>Renders the view from the camera's position into the six faces of a cubemap.</summary>
    public void RenderToCubemap(Texture cubemap)
    {
        for (int face = 0; face < 6; face++)
            RenderToCubemap(cubemap, (CubemapFace)face);
    }

    /// <summary>Renders the view from the camera's position into one face of a cubemap.</summary>
    public void RenderToCubemap(Texture cubemap, CubemapFace face) => RenderToCubemap(cubemap, face, canSkipDraws: false);

    /// <summary>
    /// Renders into one face of a cubemap. Returns false if draws are missing; the caller should then render the face again
    /// later.
    /// </summary>
    internal bool RenderToCubemap(Texture cubemap, CubemapFace face, bool canSkipDraws)
    {
        var (previousTarget, previousRotation, previousProjection) = (targetTexture, transform.rotation, fixedProjection);
        var description = new RenderTextureDescription(cubemap.width, cubemap.width, GraphicsFormat.R16G16B16A16_SFloat, 24);
        var faceTexture = RenderTexture.GetTemporary(description);
        try
        {
            targetTexture = faceTexture;
            // Cubemap faces are stored upside down.
            fixedProjection = Matrix4x4.Scale(new(1f, -1f, 1f)) * Matrix4x4.Perspective(90f, 1f, nearClipPlane, farClipPlane);
            transform.rotation = GetFaceRotation(face);
            CameraRendering.Render(this, canSkipDraws);
            cubemapCommands.Blit(faceTexture, new RenderTargetId(cubemap, 0, (int)face));
            cubemapCommands.ExecuteAndClear();
            return isComplete;
        }
        finally
        {
            (targetTexture, fixedProjection) = (previousTarget, previousProjection);
            transform.rotation = previousRotation;
            RenderTexture.ReleaseTemporary(faceTexture);
        }
    }

    /// <summary>
    /// Returns the rotation of a camera that renders a cubemap face. The rendered image is upright, but cubemaps store it upside
    /// down.
    /// </summary>
    internal static Quaternion GetFaceRotation(CubemapFace face) =>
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
