/*
 * Checks how Camera converts between world and viewport space, which camera counts as the main
 * one, and how the projection matrix reacts to lens settings, files, copying and an unusable
 * override. Tests that need a posed camera get it from CreateCamera and then change only what they
 * examine. Expected positions are derived from the camera's own transform, so they hold for any
 * pose.
 */
using Engine;

namespace EngineTests.Rendering;

public class CameraTests : EngineTest
{
    /// <summary>
    /// The camera stands away from the origin and is turned about all three axes, so that a wrong
    /// sign or order of rotations can't cancel out. The field of view and clip planes keep their
    /// defaults.
    /// </summary>
    static Camera CreateCamera(bool orthographic)
    {
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new(3f, 4f, -5f), Quaternion.Euler(20f, 130f, 5f));
        camera.aspect = 1.5f;
        camera.orthographic = orthographic;
        return camera;
    }

    [Theory]
    [InlineData(false, 10f)]
    [InlineData(false, -10f)]
    [InlineData(false, 20_000_000f)]
    [InlineData(true, 10f)]
    [InlineData(true, -10f)]
    public void ViewportConversionRoundTripsWorldPoints(bool orthographic, float distance)
    {
        Camera camera = CreateCamera(orthographic);
        Transform cameraTransform = camera.transform;
        // The offsets grow with the distance, so in perspective the point keeps the same viewport
        // x and y. A negative distance puts it behind the camera and flips the offsets too, which
        // leaves their ratio to the depth positive.
        Vector3 point =
            cameraTransform.position
            + cameraTransform.forward * distance
            + cameraTransform.right * (distance * 0.2f)
            + cameraTransform.up * (distance * 0.1f);
        Vector3 viewportPoint = camera.WorldToViewportPoint(point);
        // The z of a viewport point is the signed distance along the view direction. Tolerances
        // are relative, as float precision is: 0.0001 at 10 units, but 200 at 20,000,000.
        Assert.Equal(distance, viewportPoint.z, MathF.Abs(distance) * 1e-5f);
        if (!orthographic)
        {
            Assert.True(viewportPoint.x is > 0.5f and < 1f);
            Assert.True(viewportPoint.y is > 0.5f and < 1f);
        }
        Assert.InRange(Vector3.Distance(point, camera.ViewportToWorldPoint(viewportPoint)), 0f, MathF.Abs(distance) * 1e-4f);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ViewportRayPassesThroughWorldPoint(bool orthographic)
    {
        Camera camera = CreateCamera(orthographic);
        Vector3 point = camera.ViewportToWorldPoint(new(0.2f, 0.7f, 40f));
        Ray ray = camera.ViewportPointToRay(new(0.2f, 0.7f, 0f));
        // Projects the point onto the ray, which gives the distance to the closest point on it if
        // the direction has unit length.
        float distance = Vector3.Dot(point - ray.origin, ray.direction);
        Assert.InRange(Vector3.Distance(ray.GetPoint(distance), point), 0f, 1e-3f);
        // Rays start on the near plane, not at the camera's position.
        Assert.Equal(camera.nearClipPlane, camera.WorldToViewportPoint(ray.origin).z, 3);
    }

    [Fact]
    public void MainCameraIsFirstEnabledCameraWithTag()
    {
        Assert.Null(Camera.main);
        Camera first = CreateCamera(false);
        Camera second = CreateCamera(false);
        second.tag = "MainCamera";
        Assert.Same(second, Camera.main);
        first.tag = "MainCamera";
        // Both cameras have the tag now, and the one created first wins.
        Assert.Same(first, Camera.main);
        first.enabled = false;
        Assert.Same(second, Camera.main);
        first.enabled = true;
        Engine.Object.Destroy(second);
        // The destroyed camera has to be gone at once, without a frame in between.
        Assert.Equal((first, 1), (Camera.main, Camera.allCamerasCount));
        // Deactivating the object removes the camera from the count although the component itself
        // stays enabled.
        first.sceneObject.SetActive(false);
        Assert.Null(Camera.main);
        Assert.Equal(0, Camera.allCamerasCount);
    }

    /// <summary>
    /// Used unchanged, a near plane at 0 would leave the matrix without an inverse, and the other
    /// values describe no possible lens.
    /// </summary>
    [Theory]
    [InlineData(60f, 0f)]
    [InlineData(-5f, 0.3f)]
    [InlineData(400f, -1f)]
    public void ProjectionIsValidForAnyLensSettings(float fieldOfView, float near)
    {
        Camera camera = CreateCamera(false);
        (camera.fieldOfView, camera.nearClipPlane) = (fieldOfView, near);
        Assert.NotEqual(default, camera.projectionMatrix.inverse);
        // The point lies one unit to the right, above and in front, so it must appear right of and
        // above the center. There is no upper bound, since a narrow lens may leave it outside the
        // view.
        Assert.True(camera.WorldToViewportPoint(camera.transform.TransformPoint(Vector3.one)) is { x: > 0.5f, y: > 0.5f });
    }

    [Fact]
    public void FieldOfViewFromFileIsClamped()
    {
        byte[] file = """{ "components": [{ "Engine.Camera": { "fieldOfView": 200 } }] }"""u8.ToArray();
        Camera camera = ((SceneObject)AssetFormats.Load("eye.json", file, typeof(SceneObject))!).GetComponent<Camera>()!;
        Assert.Equal(179f, camera.fieldOfView);
    }

    [Fact]
    public void CopyHasSameProjectionMatrix()
    {
        Camera camera = CreateCamera(orthographic: false);
        // The first comparison covers a matrix computed from the settings, including the aspect of
        // 1.5, the second one that was assigned directly.
        Assert.Equal(camera.projectionMatrix, Engine.Object.Instantiate(camera).projectionMatrix);
        camera.projectionMatrix = Matrix4x4.Perspective(20f, 1f, 1f, 2f);
        Assert.Equal(camera.projectionMatrix, Engine.Object.Instantiate(camera).projectionMatrix);
    }

    [Fact]
    public void CullingFailsWithoutValidProjection()
    {
        Camera camera = CreateCamera(false);
        // No frustum can be derived from a zero matrix, which is reported by the return value
        // instead of an exception.
        camera.projectionMatrix = Matrix4x4.zero;
        Assert.False(camera.TryGetCullingParameters(out _));
    }
}
