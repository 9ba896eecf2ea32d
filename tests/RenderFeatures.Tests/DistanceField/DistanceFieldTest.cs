using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

/// <summary>
/// The base class for tests of the global distance field. The field is updated in every frame, and tests can read it back.
/// </summary>
public abstract class DistanceFieldTest : EffectTest
{
    /// <summary>The number of updates after which an object checks whether it belongs to the field.</summary>
    protected const int UpdatesUntilCheck = 30;

    protected static readonly GlobalSDFBrickAsset boxBricks = ExactBricks.Create(
        Shapes.Box,
        static place => ExactBricks.DistanceToBox(place, Vector3.one)
    );

    protected readonly GlobalSDFGenerateVolume settings;
    protected readonly RenderFeatureGlobalSDFGenerate feature;

    protected DistanceFieldTest()
    {
        camera.sceneObject.tag = "MainCamera";
        feature = config.m_RendererFeatures.OfType<RenderFeatureGlobalSDFGenerate>().Single();
        feature.QualityEnable = true;
        settings = profile.Add<GlobalSDFGenerateVolume>();
        settings.Enable.Override(true);
        settings.GlobalSDFResolution.Override(128);
        settings.ClipMap0AreaSize.Override(8f);
        settings.UpdateFrequency.Override(1);
    }

    protected static GlobalSDFObject AddShape(Vector3 position, Vector3 size, Vector3 rotation = default)
    {
        SceneObject box = AddBox(position, size, Color.white);
        box.transform.rotation = Quaternion.Euler(rotation);
        GlobalSDFObject shape = box.AddComponent<GlobalSDFObject>();
        shape.SDFBrickAsset = boxBricks;
        return shape;
    }

    /// <summary>Runs enough updates for all objects to join or leave the field, and renders a frame.</summary>
    protected static void Settle()
    {
        RenderFrame();
        for (int i = 0; i < UpdatesUntilCheck; i++)
            Engine.Frame.Run(0.0);
        RenderFrame();
    }

    /// <summary>
    /// Compares the field with the exact distances from all objects, which must be boxes. Half of the sample points are
    /// distributed over each clip map, the others lie near the objects and near <paramref name="extraPosition"/>.
    /// </summary>
    protected void AssertDistances(Vector3 extraPosition = default, int points = 2000, float tolerance = 0f)
    {
        GlobalSDFObject[] shapes = SceneObject
            .FindComponents<GlobalSDFObject>()
            .Where(shape => shape.ContributeGlobalSDF)
            .ToArray();
        Vector3[] positions = [.. shapes.Select(static shape => shape.transform.position), extraPosition];
        Vector3 center = Camera.main!.transform.position;
        bool isNormalized = settings.ColorFormat.value is GlobalSDFColorFormat.R8 or GlobalSDFColorFormat.RGBA8;
        int size = settings.GlobalSDFResolution.value;
        var random = new System.Random(1);
        for (int clipMap = 0; clipMap < settings.ClipMaps.value; clipMap++)
        {
            float voxelSize = 2f * settings.ClipMap0AreaSize.value * (1 << clipMap) / size;
            float[] field = Read(clipMap);
            for (int i = 0; i < points; i++)
            {
                Vector3 cell = new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle()) * size;
                if (i % 2 == 0)
                    cell =
                        (positions[i / 2 % positions.Length] - center) / voxelSize
                        + Vector3.one * (size / 2f)
                        + (cell / size - Vector3.one / 2f) * (6f / voxelSize);
                var (x, y, z) = ((int)cell.x, (int)cell.y, (int)cell.z);
                if (Math.Min(x, Math.Min(y, z)) < 0 || Math.Max(x, Math.Max(y, z)) >= size)
                    continue;
                Vector3 position = center + (new Vector3(x, y, z) + Vector3.one * (0.5f - size / 2f)) * voxelSize;
                float expectedDistance = shapes.Select(shape => Distance(shape.transform, position)).Append(voxelSize).Min();
                float actualDistance = field[x + size * (y + size * z)];
                if (isNormalized)
                    actualDistance = (actualDistance * 2f - 1f) * voxelSize;
                float difference = MathF.Abs(actualDistance - MathF.Max(expectedDistance, -voxelSize));
                Assert.True(
                    difference < voxelSize * 0.7f + tolerance,
                    $"Clip map {clipMap} with voxels of size {voxelSize}: Expected the distance {expectedDistance} at {position}, but it was {actualDistance}."
                );
            }
        }
    }

    protected virtual float Distance(Transform box, Vector3 position) =>
        ExactBricks.DistanceToBox(Quaternion.Inverse(box.rotation) * (position - box.position), box.localScale);

    /// <summary>Returns all values of a clip map. x changes fastest, then y, then z.</summary>
    float[] Read(int clipMap)
    {
        NBRPRenderResourceManager resources = passes.Graph!.Resources;
        RenderTexture map = resources.GetRenderTexture(resources.GetHandle($"SDF{clipMap}", ResourceType.Texture))!;
        var values = new float[map.width * map.height * map.volumeDepth];
        TextureStorage.Read(
            map.Use(),
            GraphicsFormat.R32_SFloat,
            0,
            default,
            (map.width, map.height, map.volumeDepth),
            System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan())
        );
        return values;
    }
}
