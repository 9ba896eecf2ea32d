/*
 * Compares the distance field on the GPU with exact distances to boxes while objects, settings and
 * cameras change. A test adds shapes, calls Settle so that they join the field, applies its
 * change, and calls AssertDistances, which takes the expected values from the current transforms.
 * Where a change must take effect at once, a single RenderFrame replaces the second Settle. The
 * constructor of the base class sets 128 voxels per axis, an area size of 8 for the first clip
 * map, and an update in every frame.
 */
using Engine;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

public class DistanceTests : DistanceFieldTest
{
    [Fact]
    public void FieldStoresDistanceToNearestSurface()
    {
        camera.transform.position = new(0.5f, 1f, -0.3f);
        AddShape(new(3f, 0f, 4f), new(2f, 2f, 2f));
        AddShape(new(-4f, 1f, 2f), new(1f, 3f, 1f), new(0f, 30f, 0f));
        AddShape(new(0f, -3f, 0f), new(9f, 0.5f, 9f));
        AddShape(new(-2f, 2f, -5f), new(3f, 3f, 3f), new(20f, 50f, 70f));
        AddShape(new(5f, 1f, -4f), new(1f, 1f, 1f), new(45f, 0f, 45f));
        AddShape(new(4f, 0.5f, -3.5f), new(2f, 1f, 2f), new(0f, 60f, 0f));
        // This box and the next lie outside the first clip map, which ends 8 units from the
        // camera, so only larger clip maps can contain them.
        AddShape(new(-13f, 3f, 9f), new(6f, 6f, 6f), new(0f, 10f, 0f));
        AddShape(new(20f, -5f, -25f), new(12f, 8f, 10f), new(0f, 75f, 0f));
        Settle();
        AssertDistances(points: 10_000);
    }

    /// <summary>
    /// A box must be solid even if it is scaled unevenly. The shader scales the stored distances in the direction of the
    /// nearest surface, which is ambiguous between two equally near faces.
    /// </summary>
    [Fact]
    public void FlattenedObjectIsSolid()
    {
        AddShape(default, new(4f, 1f, 4f));
        Settle();
        AssertDistances(points: 10_000);
    }

    /// <summary>The object list of a clip map has 1,024 entries.</summary>
    [Fact]
    public void FieldIncludesMoreObjectsThanListSize()
    {
        settings.ClipMaps.Override(1);
        // The integer divisions arrange the boxes in a grid of 11 * 10 * 10. Their centers stay
        // within 6.5 units of the camera on each axis, so all 1,100 fall into the only clip map.
        for (int i = 0; i < 1100; i++)
            AddShape(new Vector3(i % 11 - 5f, i / 11 % 10 - 4.5f, i / 110 - 4.5f) * 1.3f, Vector3.one * 0.4f);
        Settle();
        AssertDistances();
    }

    [Theory]
    [InlineData(GlobalSDFColorFormat.R8)]
    [InlineData(GlobalSDFColorFormat.RGBA8)]
    [InlineData(GlobalSDFColorFormat.RGBA16)]
    [InlineData(GlobalSDFColorFormat.R32)]
    [InlineData(GlobalSDFColorFormat.RGBA32)]
    public void FormatChangeKeepsDistances(GlobalSDFColorFormat format)
    {
        AddShape(new(2f, 0f, 3f), Vector3.one * 2f);
        Settle();
        settings.ColorFormat.Override(format);
        // A single frame must suffice to fill the field in the new format. AssertDistances
        // converts the normalized values of R8 and RGBA8 back to distances.
        RenderFrame();
        AssertDistances();
    }

    /// <summary>
    /// Starting from two clip maps of 128 voxels per axis, the cases change the resolution, the
    /// area, and the number of clip maps in both directions.
    /// </summary>
    [Theory]
    [InlineData(200, 8f, 4)] // the last pages extend beyond the edge of the texture
    [InlineData(128, 20f, 4)]
    [InlineData(128, 8f, 1)]
    public void SizeChangeRebuildsField(int resolution, float areaSize, int clipMaps)
    {
        AddShape(new(2f, 0f, 3f), Vector3.one * 2f);
        settings.ClipMaps.Override(2);
        Settle();
        AssertDistances();
        settings.GlobalSDFResolution.Override(resolution);
        settings.ClipMap0AreaSize.Override(areaSize);
        settings.ClipMaps.Override(clipMaps);
        RenderFrame();
        AssertDistances();
    }

    /// <summary>
    /// Each entry pairs a label with a change to the object. The doubling clip maps end far before
    /// 500 units, so the last entry takes the object out of the field without disabling it.
    /// </summary>
    public static TheoryData<string, Action<GlobalSDFObject>> Changes =>
        new()
        {
            { "moved", static shape => shape.transform.position += new Vector3(-3f, 1f, 0f) },
            { "rotated", static shape => shape.transform.rotation = Quaternion.Euler(0f, 0f, 90f) },
            { "scaled", static shape => shape.transform.localScale = Vector3.one * 0.5f },
            { "excluded", static shape => shape.ContributeGlobalSDF = false },
            { "disabled", static shape => shape.sceneObject.SetActive(false) },
            { "destroyed", static shape => Engine.Object.DestroyImmediate(shape.sceneObject) },
            { "moved far away", static shape => shape.transform.position = new(500f, 0f, 0f) },
        };

    [Theory]
    [MemberData(nameof(Changes))]
    public void ChangedObjectLeavesNoTrace(string changeName, Action<GlobalSDFObject> applyChange)
    {
        // The name only labels the case in the test results.
        _ = changeName;
        GlobalSDFObject shape = AddShape(new(2f, 0f, 3f), new(5f, 1f, 1f));
        Settle();
        AssertDistances();
        applyChange(shape);
        Settle();
        // The object may be gone now, so its old position is passed explicitly. Otherwise, few
        // samples would fall where a trace could remain.
        AssertDistances(new(2f, 0f, 3f));
    }

    [Fact]
    public void FieldFollowsCamera()
    {
        AddShape(new(2f, 0f, 3f), Vector3.one * 2f);
        AddShape(new(2f, 1.5f, 3.5f), Vector3.one, new(0f, 45f, 0f));
        Settle();
        for (int i = 0; i < 20; i++)
        {
            // Each step is about 0.077 units long, less than the 0.1 units that the field may lag
            // behind. The lag must not add up over the 20 steps.
            camera.transform.position += new Vector3(0.07f, 0.01f, -0.03f);
            RenderFrame();
        }
        // The field does not have to follow camera movements of less than 0.1 units.
        AssertDistances(tolerance: 0.1f);
        // A jump of more than ten units must be complete after one frame, without extra tolerance.
        camera.transform.position = new(-9f, 2f, 4f);
        RenderFrame();
        AssertDistances();
    }

    [Fact]
    public void UpdateFrequencySkipsFrames()
    {
        GlobalSDFObject shape = AddShape(new(2f, 0f, 3f), Vector3.one * 2f);
        Settle();
        settings.UpdateFrequency.Override(4);
        Vector3 before = shape.transform.position;
        Vector3 after = shape.transform.position = new(-2f, 0f, 3f);
        for (int i = 0; i < 3; i++)
            RenderFrame();
        // The field must still show the old position after three of four frames. AssertDistances
        // reads the transform, so the object returns there for the comparison only; no frame is
        // rendered in between.
        shape.transform.position = before;
        AssertDistances(after);
        shape.transform.position = after;
        // This is the fourth frame, in which the update is due.
        RenderFrame();
        AssertDistances(before);
    }

    [Fact]
    public void FieldIsRestoredAfterReenabling()
    {
        AddShape(new(2f, 0f, 3f), Vector3.one * 2f);
        Settle();
        settings.Enable.Override(false);
        RenderFrame();
        Assert.DoesNotContain("GlobalSDFGenerate", passes.Names);
        settings.Enable.Override(true);
        Settle();
        AssertDistances();
    }

    [Fact]
    public void NewMainCameraHasSeparateField()
    {
        AddShape(new(2f, 0f, 3f), Vector3.one * 2f);
        Settle();
        // Both cameras stay in the scene, and the tag decides which one is Camera.main.
        // AssertDistances centers its samples on that camera.
        camera.sceneObject.tag = "Untagged";
        Camera other = AddCamera(new(-3f, 1f, 0f), Vector3.zero);
        other.sceneObject.tag = "MainCamera";
        Settle();
        AssertDistances();
    }
}
