/*
 * Checks components that scripts read or drive on a screen, most of them on one panel stored as
 * JSON text. The constructor registers the text as a file and builds the panel from it, and xUnit
 * creates a new instance of the class for each test, so no test sees a panel that another has
 * changed. The image test ignores the panel and builds an object of its own.
 */
using Engine;
using Engine.UI;
using Tests;
using VoskPallad;

namespace GameTests;

/// <summary>Tests components of screens that are used by scripts.</summary>
public sealed class ScreenPartTests : UITest
{
    /// <summary>
    /// The argument list mixes well-formed entries with one that has two colons, one without a
    /// value and one whose value is no number. Two mapping entries share the name "btn", so that a
    /// lookup by name meets a duplicate.
    /// </summary>
    const string Panel = """
        {
          "name": "panel",
          "components": [
            {
              "Engine.CustomComponent": {
                "m_component_name": "door",
                "m_args_list": ["open:True", "size:-3.9", "a:b:c", "note:", "word:many"]
              }
            },
            {
              "VoskPallad.UINodeMapping": {
                "ComEntities": [{ "Name": "btn", "Type": 1 }, { "Name": "btn", "Type": 2 }, { "Name": "icon" }]
              }
            },
            { "VoskPallad.AutoClose": { "_eventCount": 4 } }
          ]
        }
        """;

    readonly TestFiles files;
    readonly SceneObject panel;

    public ScreenPartTests()
    {
        // The file has to be registered before the load in the next step, which finds the panel by
        // this name.
        files = new() { { "panel.json", Panel } };
        panel = Engine.Object.Instantiate(Resources.Load<SceneObject>("panel.json")!);
    }

    public override void Dispose()
    {
        files.Dispose();
        base.Dispose();
    }

    [Fact]
    public void AComponentHasValuesForItsScript()
    {
        CustomComponent door = panel.GetComponent<CustomComponent>()!;
        // The arguments are readable only after _Init; until then a lookup throws instead of
        // returning an empty value.
        Assert.Throws<InvalidOperationException>(() => door.GetValue("open"));
        door._Init();
        Assert.Equal("door", door.GetCustomComponentName());
        Assert.True(door.GetBool("open"));
        // The integer is cut towards zero, so -3.9 gives -3 and not -4. A value that is no number,
        // such as "many", gives 0.
        Assert.Equal((-3, -3.9f, 0), (door.GetInt("size"), door.GetFloat("size"), door.GetInt("word")));
        // An entry with a second colon counts as having no value: "a:b:c" gives neither "b" nor
        // "b:c".
        Assert.Equal(("", ""), (door.GetValue("note"), door.GetValue("a")));
        door.DelAttr((int)LIFE_ATTR.UPDATE);
        Assert.False(door.HasAttr((int)LIFE_ATTR.UPDATE));
        door.DelAttr((int)LIFE_ATTR.START);
        Assert.False(door.HasAttr((int)LIFE_ATTR.START));
    }

    [Fact]
    public void PartsAreFoundByNameOrNumber()
    {
        UINodeMapping parts = panel.GetComponent<UINodeMapping>()!;
        SceneObject first = new("first"),
            second = new("second");
        (parts.ComEntities[0].Node, parts.ComEntities[1].Node) = (first, second);
        // Nodes are already assigned here, but names are not found until InitValue has run.
        Assert.Null(parts.GetValue("btn"));
        parts.InitValue();
        // For a duplicate name the later entry wins, while a number is the position in the list.
        // An unknown name and the numbers -1 and 3, just outside the three entries, give null.
        Assert.Equal(
            [second, null, first, null, null],
            [parts.GetValue("btn"), parts.GetValue("x"), parts.GetValue(0), parts.GetValue(-1), parts.GetValue(3)]
        );
    }

    [Fact]
    public void APartThatIsATransformIsOneAfterStoring()
    {
        // The node is set to a component instead of a scene object. After writing and reading, the
        // reference must lead to the transform of the copy that was read.
        panel.GetComponent<UINodeMapping>()!.ComEntities[2].Node = panel.AddComponent<RectTransform>();
        var read = (SceneObject)AssetFormats.Load("again.json", StoredFile.Write(panel), typeof(SceneObject))!;
        Assert.Same(read.transform, read.GetComponent<UINodeMapping>()!.GetValue(2));
    }

    [Fact]
    public void EverythingOnAPanelClosesIt()
    {
        panel.transform.SetParent(canvas.transform, worldPositionStays: false);
        Component inside = panel.transform;
        Add<Image>(-50f, 0f, 40f, 40f, inside).sceneObject.AddComponent<Button>();
        Add<Image>(50f, 0f, 40f, 40f, inside).sceneObject.AddComponent<UITrigger>();
        AutoClose close = panel.GetComponent<AutoClose>()!;
        int closed = 0;
        close.AddBtnAutoClose(() => closed++);
        close.Init();
        close.AddBtnAutoClose(() => closed++);
        close.AddTriggerAutoClose(_ =>
        {
            closed++;
            Engine.Object.Destroy(panel);
        });
        Assert.Equal(4, close.Count);
        Click(-50f, 0f);
        Click(50f, 0f);
        Click(50f, 0f);
        // One close comes from the button and one from the trigger, although two button callbacks
        // were added around Init. The third click finds the panel destroyed and adds nothing.
        Assert.Equal(2, closed);
    }

    [Fact]
    public void AnImageWithoutAPictureOfItsOwnIsOff()
    {
        var holder = new SceneObject("image");
        // The object is inactive while the component is added, so that use_default_img is already
        // false when activation enables the image.
        holder.SetActive(false);
        VoskImage image = holder.AddComponent<VoskImage>();
        image.use_default_img = false;
        holder.SetActive(true);
        Assert.False(image.isActiveAndEnabled);
    }
}
