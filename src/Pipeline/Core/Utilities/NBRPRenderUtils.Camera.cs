using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Shader properties of the camera.
public static partial class NBRPRenderUtils
{
    static readonly Matrix4x4[] screenToWorld = new Matrix4x4[2];
    static readonly int placeToWorld = Shader.PropertyToID("ScreenToWorld");

    /// <param name="setInverseMatrices">
    /// Whether the inverse matrices are set, too. Shaders need them to reconstruct world positions.
    /// </param>
    public static void SetViewAndProjectionMatrices(
        CommandBuffer cmd,
        in Matrix4x4 view,
        in Matrix4x4 projection,
        bool setInverseMatrices
    )
    {
        cmd.SetViewProjection(view, projection);
        if (!setInverseMatrices)
            return;
        Matrix4x4 inverseView = view.inverse;
        Matrix4x4 inverseProjection = projection.inverse;
        cmd.SetGlobalMatrix(ShaderPropertyID.inverseViewMatrix, inverseView);
        cmd.SetGlobalMatrix(ShaderPropertyID.inverseProjectionMatrix, inverseProjection);
        cmd.SetGlobalMatrix(ShaderPropertyID.inverseViewAndProjectionMatrix, inverseView * inverseProjection);
    }

    /// <summary>
    /// Sets the camera's matrices of this frame and the previous frame. With the inverse matrices, the frustum is updated, too.
    /// </summary>
    public static void SetCameraMatrices(CommandBuffer cmd, CameraData cameraData, bool setInverseMatrices)
    {
        Matrix4x4 view = cameraData.ViewMatrix;
        Matrix4x4 projection = cameraData.GetGPUProjectionMatrix();
        Matrix4x4 previousProjection = CameraData.GetGPUProjectionMatrix(cameraData.PreProjectionMatrix);
        Matrix4x4 previous = previousProjection * cameraData.PreViewMatrix;
        SetViewAndProjectionMatrices(cmd, view, projection, setInverseMatrices);
        cmd.SetGlobalMatrix(ShaderPropertyID.prevViewMatrix, cameraData.PreViewMatrix);
        cmd.SetGlobalMatrix(ShaderPropertyID.prevProjectionMatrix, previousProjection);
        cmd.SetGlobalMatrix(ShaderPropertyID.prevViewAndProjectionMatrix, previous);
        if (!setInverseMatrices)
            return;

        Matrix4x4 viewProjection = projection * view;
        Matrix4x4 inverseView = view.inverse;
        Matrix4x4 inverseProjection = projection.inverse;
        Frustum.Create(
            cameraData.frustum,
            viewProjection,
            inverseView.GetColumn(3),
            (-(Vector3)inverseView.GetColumn(2)).normalized,
            cameraData.camera.nearClipPlane,
            cameraData.camera.farClipPlane
        );
        Matrix4x4 toCamera = Matrix4x4.Scale(new(1f, 1f, -1f)) * view;
        cmd.SetGlobalMatrix(ShaderPropertyID.worldToCameraMatrix, toCamera);
        cmd.SetGlobalMatrix(ShaderPropertyID.cameraToWorldMatrix, toCamera.inverse);
        cmd.SetGlobalMatrix(ShaderPropertyID.cameraProjectionMatrix, cameraData.ProjectionMatrix);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpVP, viewProjection);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpView, view);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpProjection, projection);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpPreVP, previous);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpNoJitterVP, cameraData.GetGPUNoJitterProjectionMatrix() * view);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpInverseView, inverseView);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpInverseProjection, inverseProjection);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpInverseVP, inverseView * inverseProjection);
    }

    /// <summary>
    /// Sets the matrix that maps a pixel of a static object to its position in the previous frame. See
    /// content/shaders/include/Reprojection.glsl.
    /// </summary>
    public static void SetReprojection(CommandBuffer cmd, CameraData cameraData)
    {
        // Calculate relative to the camera position. World coordinates lose precision far from the origin, which would make the
        // frame jitter.
        Matrix4x4 last = cameraData.PreViewMatrix;
        last.SetColumn(3, new(last.MultiplyVector(cameraData.moved), 1f));
        Matrix4x4 toLastFrame =
            CameraData.GetGPUProjectionMatrix(cameraData.PreProjectionMatrix)
            * last
            * (cameraData.GetGPUProjectionMatrix() * FromEye(cameraData.ViewMatrix)).inverse;
        cmd.SetGlobalMatrix(ShaderPropertyID._Reprojection, toLastFrame);
        Matrix4x4 shift = cameraData.ProjectionMatrix;
        Matrix4x4 still = cameraData.NoJitterProjectMatrix;
        Vector4 offset = cameraData.camera.orthographic
            ? new((still.m03 - shift.m03) * 0.5f, (still.m13 - shift.m13) * 0.5f, 0f, 0f)
            : new((shift.m02 - still.m02) * 0.5f, (shift.m12 - still.m12) * 0.5f, 0f, 0f);
        cmd.SetGlobalVector(ShaderPropertyID._Jitter, offset);
    }

    /// <summary>Sets the frame size, the clip plane distances and the position of the camera.</summary>
    public static void SetPerCameraShaderVariables(CommandBuffer cmd, CameraData cameraData)
    {
        Camera camera = cameraData.camera;
        float width = cameraData.pixelWidth;
        float height = cameraData.pixelHeight;
        float far = camera.farClipPlane;
        float inverseNear = Inverse(camera.nearClipPlane);
        float inverseFar = Inverse(far);
        float ratio = far * inverseNear;
        Vector4 size = new(width, height, 1f + 1f / width, 1f + 1f / height);
        bool isFlipped = cameraData.targetTexture is not null && CameraData.IsCameraProjectionMatrixFlipped();

        cmd.SetGlobalVector(
            ShaderPropertyID.zBufferParams,
            new(1f - ratio, ratio, (1f - ratio) * inverseFar, ratio * inverseFar)
        );
        cmd.SetGlobalVector(ShaderPropertyID.projectionParams, new(isFlipped ? -1f : 1f, camera.nearClipPlane, far, inverseFar));
        cmd.SetGlobalVector(ShaderPropertyID.worldSpaceCameraPos, new(camera.transform.position, 0f));
        cmd.SetGlobalVector(ShaderPropertyID.screenParams, size);
        cmd.SetGlobalVector(ShaderPropertyID.scaledScreenParams, size);
        cmd.SetGlobalVector(ShaderPropertyID.screenSize, new(width, height, 1f / width, 1f / height));
        cmd.SetGlobalVector(
            ShaderPropertyID.orthoParams,
            new(camera.orthographicSize * cameraData.aspectRatio, camera.orthographicSize, 0f, camera.orthographic ? 1f : 0f)
        );
    }

    /// <summary>
    /// Sets the matrices of the deferred path that convert a pixel and its depth (0 to 1) to a position: first to world space,
    /// then relative to the camera. The second one is also exact far from the origin.
    /// </summary>
    public static void SetDeferCameraProperty(CommandBuffer cmd, CameraData cameraData)
    {
        Vector3 half = new(cameraData.pixelWidth * 0.5f, cameraData.pixelHeight * 0.5f, 0.5f);
        Matrix4x4 toScreen = Matrix4x4.Translate(half) * Matrix4x4.Scale(half);
        toScreen *= cameraData.GetGPUProjectionMatrix();
        screenToWorld[0] = (toScreen * cameraData.ViewMatrix).inverse;
        screenToWorld[1] = (toScreen * FromEye(cameraData.ViewMatrix)).inverse;
        cmd.SetGlobalMatrixArray(ShaderPropertyID._ScreenToWorld, screenToWorld);
    }

    /// <summary>
    /// Sets the matrix from screen space to world space. Shaders multiply it by a vector of the screen position multiplied by the
    /// distance (x, y) and the distance (z).
    /// </summary>
    internal static void SetScreenToWorld(CommandBuffer cmd, in Matrix4x4 view, in Matrix4x4 projection)
    {
        Matrix4x4 fromScreen = Matrix4x4.identity;
        fromScreen.SetRow(2, default);
        fromScreen.SetRow(3, new(0f, 0f, 1f, 0f));
        cmd.SetGlobalMatrix(placeToWorld, view.inverse * projection.inverse * fromScreen);
    }

    /// <summary>Returns the view matrix for positions that are relative to the camera.</summary>
    internal static Matrix4x4 FromEye(Matrix4x4 view)
    {
        view.SetColumn(3, new(0f, 0f, 0f, 1f));
        return view;
    }

    static float Inverse(float value) => Mathf.Approximately(value, 0f) ? 0f : 1f / value;
}
