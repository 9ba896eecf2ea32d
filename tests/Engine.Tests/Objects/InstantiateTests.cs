/*
 * Checks how Instantiate copies a hierarchy: which references lead into the copy, which stay
 * shared, and when the copy gets its position. The first test fills an Everything component and
 * compares its copy value by value. The second copies an inactive template, so that no callback
 * runs until the copy is activated.
 */
using Engine;
using EngineTests.Storage;

namespace EngineTests.Objects;

public class InstantiateTests : EngineTest
{
    [Fact]
    public void CopyDuplicatesInternalAndSharesExternalReferences()
    {
        var outside = new SceneObject("outside");
        var root = new SceneObject("root");
        var child = new SceneObject("child") { tag = "Effect", layer = 3 };
        child.transform.SetParent(root.transform);
        Everything original = root.AddComponent<Everything>();
        original.target = outside;
        original.path = [child.transform];
        original.other = original;
        original.entries = [new() { count = 2 }];
        original.curve.AddKey(1f, 5f);
        original.onChange.listeners.Add(new() { target = child });
        original.callback = () => { };
        original.passing = 5;
        child.AddComponent<Mapped>().map["a"] = 1;
        Rules rules = original.rules = new Rules();

        // Passing a component copies its whole object with the children and returns the matching
        // component of the copy.
        Everything copy = Engine.Object.Instantiate(original);
        Transform copiedChild = copy.transform.GetChild(0);
        Assert.Equal(
            ("root(Clone)", "child", "Effect", 3),
            (copy.name, copiedChild.name, copiedChild.tag, copiedChild.sceneObject.layer)
        );
        // References to objects outside the copied hierarchy stay the same. Those to the child,
        // its transform or the component itself lead to their counterparts in the copy.
        Assert.Same(outside, copy.target);
        Assert.Same(rules, copy.rules);
        Assert.Same(copiedChild, copy.path[0]);
        Assert.Same(copy, copy.other);
        Assert.Same(copiedChild.sceneObject, copy.onChange.listeners[0].target);
        Assert.NotSame(original.entries[0], copy.entries[0]);
        Assert.Equal((2, 5f), (copy.entries[0].count, copy.curve.Evaluate(1f)));
        // Neither the delegate nor the 5 assigned above is carried over.
        Assert.Equal((null, 1), (copy.callback, copy.passing));
        Assert.Equal(1, copiedChild.GetComponent<Mapped>()!.map["a"]);
        Assert.NotSame(original.curve, copy.curve);
    }

    [Fact]
    public void CopyIsPositionedBeforeCallbacksRun()
    {
        var template = new SceneObject("template", active: false);
        template.transform.localPosition = new(1f, 0f, 0f);
        template.AddComponent<CallbackRecorder>();
        var parent = new SceneObject("parent");
        parent.transform.position = new(0f, 10f, 0f);

        SceneObject child = Engine.Object.Instantiate(template, parent.transform);
        // The template's position counts as local to the new parent: (1, 0, 0) below (0, 10, 0)
        // gives (1, 10, 0).
        Assert.Equal(new Vector3(1f, 10f, 0f), child.transform.position);
        Assert.Equal("", child.GetComponent<CallbackRecorder>()!.TakeCalls());
        child.SetActive(true);
        Assert.Equal("create enable", child.GetComponent<CallbackRecorder>()!.TakeCalls());

        SceneObject placed = Engine.Object.Instantiate(
            template,
            new Vector3(3f, 4f, 5f),
            Quaternion.Euler(0f, 90f, 0f),
            parent.transform
        );
        // An explicit position is in world space, so the parent's height of 10 is not added. The
        // turn of 90 degrees about y takes forward to right.
        AssertNear(new(3f, 4f, 5f), placed.transform.position);
        AssertNear(Vector3.right, placed.transform.forward);
    }
}
