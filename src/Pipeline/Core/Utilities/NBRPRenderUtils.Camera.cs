using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Shader properties of the camera.
public static partial class NBRPRenderUtils
{
    static readonly Matrix4x4[] screenToWorld = new Matrix4x4[2];
    static readonly int screenToWorldProperty = Shader.PropertyToID("ScreenToWorld");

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
    /// Sets the view and projection matrices of this frame and the previous frame. If <paramref name="setInverseMatrices"/> is
    /// true, also sets the inverse matrices and the additional matrices of this pipeline, and updates the camera's frustum.
    /// </summary>
    public static void SetCameraMatrices(CommandBuffer cmd, CameraData cameraData, bool setInverseMatrices)
    {
        Matrix4x4 view = cameraData.ViewMatrix;
        Matrix4x4 projection = cameraData.GetGPUProjectionMatrix();
        Matrix4x4 previousProjection = CameraData.GetGPUProjectionMatrix(cameraData.PreProjectionMatrix);
        Matrix4x4 previousViewProjection = previousProjection * cameraData.PreViewMatrix;
        SetViewAndProjectionMatrices(cmd, view, projection, setInverseMatrices);
        cmd.SetGlobalMatrix(ShaderPropertyID.prevViewMatrix, cameraData.PreViewMatrix);
        cmd.SetGlobalMatrix(ShaderPropertyID.prevProjectionMatrix, previousProjection);
        cmd.SetGlobalMatrix(ShaderPropertyID.prevViewAndProjectionMatrix, previousViewProjection);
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
        Matrix4x4 worldToCamera = Matrix4x4.Scale(new(1f, 1f, -1f)) * view;
        cmd.SetGlobalMatrix(ShaderPropertyID.worldToCameraMatrix, worldToCamera);
        cmd.SetGlobalMatrix(ShaderPropertyID.cameraToWorldMatrix, worldToCamera.inverse);
        cmd.SetGlobalMatrix(ShaderPropertyID.cameraProjectionMatrix, cameraData.ProjectionMatrix);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpVP, viewProjection);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpView, view);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpProjection, projection);
        cmd.SetGlobalMatrix(ShaderPropertyID.nbrpPreVP, previousViewProjection);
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
        Matrix4x4 previousView = cameraData.PreViewMatrix;
        previousView.SetColumn(3, new(previousView.MultiplyVector(cameraData.movement), 1f));
        Matrix4x4 reprojection =
            CameraData.GetGPUProjectionMatrix(cameraData.PreProjectionMatrix)
            * previousView
            * (cameraData.GetGPUProjectionMatrix() * GetCameraRelativeView(cameraData.ViewMatrix)).inverse;
        cmd.SetGlobalMatrix(ShaderPropertyID._Reprojection, reprojection);
        Matrix4x4 jittered = cameraData.ProjectionMatrix;
        Matrix4x4 unjittered = cameraData.NoJitterProjectMatrix;
        Vector4 offset = cameraData.camera.orthographic
            ? new((unjittered.m03 - jittered.m03) * 0.5f, (unjittered.m13 - jittered.m13) * 0.5f, 0f, 0f)
            : new((jittered.m02 - unjittered.m02) * 0.5f, (jittered.m12 - unjittered.m12) * 0.5f, 0f, 0f);
        cmd.SetGlobalVector(ShaderPropertyID._Jitter, offset);
    }

    /// <summary>Sets the frame size, the clip plane distances and the position of the camera.</summary>
    public static void SetPerCameraShaderVariables(CommandBuffer cmd, CameraData cameraData)
    {
        Camera camera = cameraData.camera;
        float width = cameraData.pixelWidth;
        float height = cameraData.pixelHeight;
        float far = camera.farClipPlane;
        float inverseNear = InverseOrZero(camera.nearClipPlane);
        float inverseFar = InverseOrZero(far);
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
        Vector3 halfSize = new(cameraData.pixelWidth * 0.5f, cameraData.pixelHeight * 0.5f, 0.5f);
        Matrix4x4 toScreen = Matrix4x4.Translate(halfSize) * Matrix4x4.Scale(halfSize);
        toScreen *= cameraData.GetGPUProjectionMatrix();
        screenToWorld[0] = (toScreen * cameraData.ViewMatrix).inverse;
        screenToWorld[1] = (toScreen * GetCameraRelativeView(cameraData.ViewMatrix)).inverse;
        cmd.SetGlobalMatrixArray(ShaderPropertyID._ScreenToWorld, screenToWorld);
    }

    /// <summary>
    /// Sets the matrix with which shaders calculate view rays in world space. They multiply it by (x d, y d, d, 0), where (x,
    /// y) is the screen position from -1 to 1 and d the distance along the view direction.
    /// </summary>
    internal static void SetScreenToWorld(CommandBuffer cmd, in Matrix4x4 view, in Matrix4x4 projection)
    {
        Matrix4x4 fromScreen = Matrix4x4.identity;
        fromScreen.SetRow(2, default);
        fromScreen.SetRow(3, new(0f, 0f, 1f, 0f));
        cmd.SetGlobalMatrix(screenToWorldProperty, view.inverse * projection.inverse * fromScreen);
    }

    /// <summary>Returns the view matrix for positions that are relative to the camera.</summary>
    internal static Matrix4x4 GetCameraRelativeView(Matrix4x4 view)
    {
        view.SetColumn(3, new(0f, 0f, 0f, 1f));
        return view;
    }

    static float InverseOrZero(float value) => Mathf.Approximately(value, 0f) ? 0f : 1f / value;
}
