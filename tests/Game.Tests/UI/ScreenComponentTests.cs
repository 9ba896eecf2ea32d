/*
 * Checks the components that a panel loaded from JSON provides to scripts: typed arguments, named
 * nodes and closing by buttons or triggers, and also an image without a sprite. The constructor
 * registers PanelJson as a file, loads it and instantiates it, so each test works on its own
 * panel. CustomComponent and UINodeMapping have to be initialized before values are looked up by
 * name, and the tests check the behavior before that call too.
 */
using Engine;
using Engine.UI;
using Tests;
using VoskPallad;

namespace GameTests;

/// <summary>Tests components of screens that are used by scripts.</summary>
public sealed class ScreenComponentTests : UITest
{
    /// <summary>
    /// The arguments cover a negative fraction, a text with two colons, an empty value and a word
    /// where a number is requested. Two nodes share the name "btn", and "icon" has no type.
    /// </summary>
    const string PanelJson = """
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

    public ScreenComponentTests()
    {
        // The file has to be registered before Resources.Load asks for it by name.
        files = new() { { "panel.json", PanelJson } };
        panel = Engine.Object.Instantiate(Resources.Load<SceneObject>("panel.json")!);
    }

    public override void Dispose()
    {
        files.Dispose();
        base.Dispose();
    }

    [Fact]
    public void CustomComponentReturnsTypedValues()
    {
        CustomComponent component = panel.GetComponent<CustomComponent>()!;
        // Before _Init the arguments have not been parsed, and reading one throws instead of
        // returning an empty value.
        Assert.Throws<InvalidOperationException>(() => component.GetValue("open"));
        component._Init();
        Assert.Equal("door", component.GetCustomComponentName());
        Assert.True(component.GetBool("open"));
        // GetInt cuts off the fraction, so -3.9 becomes -3 and not -4. Text that is not a number
        // gives 0.
        Assert.Equal((-3, -3.9f, 0), (component.GetInt("size"), component.GetFloat("size"), component.GetInt("word")));
        // "note:" has an empty value, and "a:b:c" with its second colon yields an empty text as
        // well, not "b" or "b:c".
        Assert.Equal(("", ""), (component.GetValue("note"), component.GetValue("a")));
        component.DelAttr((int)LIFE_ATTR.UPDATE);
        Assert.False(component.HasAttr((int)LIFE_ATTR.UPDATE));
        component.DelAttr((int)LIFE_ATTR.START);
        Assert.False(component.HasAttr((int)LIFE_ATTR.START));
    }

    [Fact]
    public void NodeMappingFindsNodesByNameOrIndex()
    {
        UINodeMapping mapping = panel.GetComponent<UINodeMapping>()!;
        SceneObject first = new("first"),
            second = new("second");
        (mapping.ComEntities[0].Node, mapping.ComEntities[1].Node) = (first, second);
        // Names are found after InitValue has run; until then the result is null.
        Assert.Null(mapping.GetValue("btn"));
        mapping.InitValue();
        // For a duplicate name the later node wins, so "btn" gives the second one, while index 0
        // still reaches the first. An unknown name and the indices -1 and 3, just outside the
        // three entries, give null without an exception.
        Assert.Equal(
            [second, null, first, null, null],
            [mapping.GetValue("btn"), mapping.GetValue("x"), mapping.GetValue(0), mapping.GetValue(-1), mapping.GetValue(3)]
        );
    }

    [Fact]
    public void NodeMappingKeepsTransformAfterStorage()
    {
        panel.GetComponent<UINodeMapping>()!.ComEntities[2].Node = panel.AddComponent<RectTransform>();
        var loadedPanel = (SceneObject)AssetFormats.Load("again.json", StoredFile.Write(panel), typeof(SceneObject))!;
        // The reference has to lead to the transform of the loaded panel, not to that of the panel
        // that was written.
        Assert.Same(loadedPanel.transform, loadedPanel.GetComponent<UINodeMapping>()!.GetValue(2));
    }

    [Fact]
    public void ButtonsAndTriggersClosePanelOnce()
    {
        panel.transform.SetParent(canvas.transform, worldPositionStays: false);
        Component parent = panel.transform;
        Add<Image>(-50f, 0f, 40f, 40f, parent).sceneObject.AddComponent<Button>();
        Add<Image>(50f, 0f, 40f, 40f, parent).sceneObject.AddComponent<UITrigger>();
        AutoClose autoClose = panel.GetComponent<AutoClose>()!;
        int closeCount = 0;
        // One callback is added before Init and one after it, to cover both orders of calls.
        autoClose.AddBtnAutoClose(() => closeCount++);
        autoClose.Init();
        autoClose.AddBtnAutoClose(() => closeCount++);
        autoClose.AddTriggerAutoClose(_ =>
        {
            closeCount++;
            Engine.Object.Destroy(panel);
        });
        // The count still equals the _eventCount of the JSON text after the callbacks have been
        // added.
        Assert.Equal(4, autoClose.Count);
        Click(-50f, 0f);
        Click(50f, 0f);
        Click(50f, 0f);
        // If both button callbacks and the trigger callback ran, the total would be at least 3.
        // The last click comes after the trigger callback has destroyed the panel and must not
        // count.
        Assert.Equal(2, closeCount);
    }

    [Fact]
    public void ImageWithoutSpriteIsDisabled()
    {
        var holder = new SceneObject("image");
        // The holder is inactive while use_default_img is set, because the image decides on
        // activation whether it has something to show.
        holder.SetActive(false);
        VoskImage image = holder.AddComponent<VoskImage>();
        image.use_default_img = false;
        holder.SetActive(true);
        Assert.False(image.isActiveAndEnabled);
    }
}
