/*
 * Checks the arithmetic and the hierarchy of Transform: world values below moved, turned, mirrored
 * or flat parents, what reparenting keeps, change flags, child order and the replacement of an
 * object's transform. The constructor creates two separate root objects for each test, and tests
 * that need a hierarchy link them first. Expected values are worked out by hand or taken from the
 * transform before the change.
 */
using Engine;

namespace EngineTests.Objects;

public class TransformTests : EngineTest
{
    readonly Transform parent;
    readonly Transform child;

    public TransformTests()
    {
        parent = new SceneObject("parent").transform;
        child = new SceneObject("child").transform;
    }

    [Fact]
    public void WorldTransformFollowsParents()
    {
        child.SetParent(parent, worldPositionStays: false);
        child.localPosition = new(0f, 0f, 1f);
        parent.position = new(10f, 0f, 0f);
        parent.eulerAngles = new(0f, 90f, 0f);
        parent.localScale = new(2f, 2f, 2f);
        // The local point (0, 0, 1) is scaled to (0, 0, 2), turned by 90 degrees about y to (2, 0,
        // 0) and moved by 10 to (12, 0, 0).
        AssertNear(new(12f, 0f, 0f), child.position);
        AssertNear(Vector3.right, child.forward);
        AssertNear(new(2f, 2f, 2f), child.lossyScale);
        // Looking at its own position gives no direction, so the child must keep its rotation.
        child.LookAt(child.position);
        AssertNear(Vector3.right, child.forward);

        // World values are set below a parent that is moved, turned and scaled, so the setters
        // must convert them to local ones for the getters to return the same.
        child.position = new(1f, 2f, 3f);
        child.rotation = Quaternion.identity;
        AssertNear(new(1f, 2f, 3f), child.position);
        AssertNear(Vector3.forward, child.forward);
        AssertNear(new(1f, 2f, 3f), child.TransformPoint(Vector3.zero));
        AssertNear(new(0f, 0f, 5f), child.InverseTransformPoint(child.TransformPoint(new(0f, 0f, 5f))));
    }

    [Fact]
    public void ReparentingKeepsWorldOrLocalTransform()
    {
        parent.SetPositionAndRotation(new(5f, -3f, 2f), Quaternion.Euler(30f, 60f, 90f));
        parent.localScale = new(2f, 2f, 2f);
        var rotation = Quaternion.Euler(10f, 20f, 30f);
        child.SetPositionAndRotation(new(1f, 2f, 3f), rotation);
        child.localScale = new(1f, -3f, 1f);

        child.parent = parent;
        AssertNear(new(1f, 2f, 3f), child.position);
        Assert.Equal(rotation, child.rotation, (a, b) => a == b);
        // The world scale (1, -3, 1) is divided by the parent's 2, and the negative sign stays on
        // its axis.
        AssertNear(new(0.5f, -1.5f, 0.5f), child.localScale);

        Vector3 local = child.localPosition;
        // Without keeping the world transform, the local position is left as it is and becomes the
        // world position of a root.
        child.SetParent(null, worldPositionStays: false);
        Assert.Equal(local, child.position);
    }

    [Theory]
    [InlineData(-1f, 1f, 1f)]
    [InlineData(1f, 2f, -1f)]
    [InlineData(-1f, -1f, -1f)]
    public void NegativeParentScaleMirrorsRotatedChild(float x, float y, float z)
    {
        parent.eulerAngles = new(0f, 30f, 0f);
        parent.localScale = new(x, y, z);
        child.SetParent(parent, worldPositionStays: false);
        child.localEulerAngles = new(0f, 40f, 0f);
        // Both objects are at the origin, so this point is also a direction. For the scale (-1, 1,
        // 1), the child's 40 degrees give about (0.64, 0, 0.77), which is mirrored to (-0.64, 0,
        // 0.77) and then turned by the parent's 30 degrees.
        Vector3 ahead = child.TransformPoint(Vector3.forward);
        // Setting the same parent, removing it and setting it again must each keep the mirrored
        // result.
        foreach (Transform? newParent in (Transform?[])[parent, null, parent])
        {
            child.SetParent(newParent);
            AssertNear(ahead, child.TransformPoint(Vector3.forward));
            // The forward vector comes from the rotation without the scale. With a negative z, it
            // points against the transformed point, and multiplying by z, which is 1 or -1, evens
            // this out.
            AssertNear(ahead, child.forward * z);
        }
        child.forward = Vector3.right;
        AssertNear(Vector3.right, child.forward);
    }

    [Fact]
    public void FlatParentConvertsPositionsInItsPlane()
    {
        parent.SetPositionAndRotation(new(10f, 20f, 30f), Quaternion.Euler(0f, 0f, 90f));
        parent.localScale = new(2f, 2f, 0f);
        // The offset (4, 6, 5) turned back by 90 degrees is (6, -4, 5), and halving gives (3, -2).
        // A scale of 0 cannot be divided out, so z becomes 0.
        AssertNear(new(3f, -2f, 0f), parent.InverseTransformPoint(new(14f, 26f, 35f)));
        // The point has the parent's z of 30 and thus lies in its plane. Only such positions can
        // be expressed below a flat parent.
        child.position = new(14f, 26f, 30f);
        child.SetParent(parent);
        AssertNear(new(14f, 26f, 30f), child.position);
        // The scale is halved on x and y, but stays 1 on the flat axis, where division is
        // impossible.
        AssertNear(new(0.5f, 0.5f, 1f), child.localScale);
        child.position = new(12f, 20f, 30f);
        AssertNear(new(12f, 20f, 30f), child.position);
    }

    [Fact]
    public void RotationDoesNotChangeScale()
    {
        // This quaternion has length √2, not 1. Once normalized, it is a turn of 90 degrees about
        // y. Used as it is, it would also enlarge the object.
        child.rotation = new(0f, 1f, 0f, 1f);
        AssertNear(Vector3.right, child.forward);
        AssertNear(Vector3.one, child.lossyScale);
        // Rounding errors add up over many small turns. If the rotation's length drifted, it would
        // show in the scale.
        for (int i = 0; i < 100_000; i++)
            child.Rotate(new(0.1f, 0.3f, 0.05f), Space.World);
        AssertNear(Vector3.one, child.lossyScale);
    }

    [Fact]
    public void HasChangedReportsEveryChangeOfParents()
    {
        child.SetParent(parent);
        Assert.True(child.hasChanged);
        for (int i = 0; i < 3; i++)
        {
            // The flag is cleared in each round, so each change of the parent has to set it anew.
            // A report must not depend on the child's values having been read since the previous
            // change.
            child.hasChanged = false;
            Assert.False(child.hasChanged);
            // No code reads the transform in between.
            parent.localPosition = new(i, 0f, 0f);
            Assert.True(child.hasChanged);
        }
    }

    [Fact]
    public void ChildrenAreOrderedAndFoundByPath()
    {
        var names = new[] { "a", "b", "c" };
        foreach (string name in names)
            new SceneObject(name, active: false).transform.SetParent(parent);
        // The child goes below "b", so the path needs both names, and searching for "child" alone
        // finds nothing among the direct children.
        child.SetParent(parent.GetChild(1));
        parent.GetChild(2).siblingIndex = 0;
        Assert.Equal(["c", "a", "b"], Enumerable.Range(0, 3).Select(i => parent.GetChild(i).name));
        Assert.Same(child, parent.Find("b/child"));
        Assert.Null(parent.Find("child"));
        // The child is below "b" and thus below the parent, so this would close a cycle.
        Assert.Throws<ArgumentException>(() => parent.SetParent(child));

        parent.DetachChildren();
        Assert.Equal(0, parent.childCount);
        // The detached children follow the parent among the roots in their sibling order. The
        // child is absent because it stays below "b".
        Assert.Equal(["parent", "c", "a", "b"], SceneManager.activeScene.GetRootObjects().Select(o => o.name));
    }

    sealed class FlatTransform : Transform;

    [Fact]
    public void AddedTransformReplacesExistingTransform()
    {
        child.SetParent(parent);
        parent.position = new(1f, 2f, 3f);
        Assert.Equal(new Vector3(1f, 2f, 3f), child.position);
        Transform oldTransform = parent;
        FlatTransform replacement = parent.sceneObject.AddComponent<FlatTransform>();
        // The field still holds the replaced transform, which shows that its sceneObject remains
        // usable.
        Assert.Same(replacement, parent.sceneObject.transform);
        // The existing transform already is a Transform, so asking for the base type returns it
        // and does not replace it again.
        Assert.Same(replacement, parent.sceneObject.AddComponent<Transform>());
        Assert.Same(replacement, child.parent);
        Assert.False(oldTransform.Exists());
        replacement.localPosition += Vector3.right;
        Assert.Equal(new Vector3(2f, 2f, 3f), child.position);

        // A reference to the old transform still refers to the object.
        child.SetParent(null);
        child.SetParent(oldTransform);
        Assert.Same(replacement, child.parent);
        // The old transform stands for the replacement here as well. The child is below that one,
        // so the call is refused as a cycle.
        Assert.Throws<ArgumentException>(() => oldTransform.SetParent(child));
    }
}
