using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests;
using EngineTests.Rendering;
using EngineTests.UI;

namespace UITests;

public sealed class DropdownTests : UITest
{
    [Fact]
    public void AnOptionIsChosenFromAList()
    {
        // As in a list of settings, whose edges do not cut the options.
        RectMask shelf = Add<RectMask>(0f, 60f, 120f, 24f);
        Dropdown dropdown = Add<Image>(0f, 0f, 120f, 24f, shelf).sceneObject.AddComponent<Dropdown>();
        dropdown.captionText = Add<Label>(0f, 0f, 110f, 24f, dropdown);
        (dropdown.captionText.fontSize, dropdown.captionText.color) = (16f, Color.black);
        // Covered by the list, and drawn after the dropdown.
        int clicks = 0;
        Add<Image>(0f, 0f, 200f, 60f).sceneObject.AddComponent<Button>().onClick.AddListener(() => clicks++);
        dropdown.AddOptions([new("渡口"), new("Lighthouse"), new("Forest")]);
        int chosen = -1;
        dropdown.onValueChanged.AddListener(value => chosen = value);
        Person.Wait(1);
        Assert.Equal("渡口", dropdown.captionText.text);

        Person.Click(128f, 156f);
        Person.Wait(30);
        Reference.Check(DrawFrame(), "Dropdown");
        Person.Click(128f, 106f);
        Assert.Equal((1, 0, false), (chosen, clicks, dropdown.isShown));
        Assert.Equal("Lighthouse", dropdown.captionText.text);

        // A press elsewhere only closes it.
        Person.Click(128f, 156f);
        Assert.True(dropdown.isShown);
        Person.Click(40f, 96f);
        Assert.Equal((false, 0), (dropdown.isShown, clicks));
        dropdown.Select();
        Person.Type(KeyCode.Return, KeyCode.UpArrow);
        Assert.True(dropdown.isShown);
        Person.Type(KeyCode.Escape);
        Assert.Equal((false, 1), (dropdown.isShown, dropdown.value));
        // Keys do not lead out of the list to what it lies over.
        Person.Type(KeyCode.Return, KeyCode.DownArrow, KeyCode.DownArrow, KeyCode.Return);
        Assert.Equal((false, 2, 0), (dropdown.isShown, dropdown.value, clicks));
        dropdown.value = 1;
        shelf.rectTransform.anchoredPosition = new(0f, -80f);
        Person.Wait(1);
        Person.Click(128f, 16f);
        // There is no room below it.
        Person.Click(128f, 90f);
        Assert.Equal(0, chosen);

        // The copy of an open one is closed.
        dropdown.Show();
        Dropdown copy = Engine.Object.Instantiate(dropdown, canvas.transform);
        Person.Wait(1);
        Assert.Equal((true, false), (dropdown.isShown, copy.transform.Find("List").Exists()));
        dropdown.Hide();

        dropdown.captionImage = Add<Image>(0f, 0f, 10f, 10f);
        dropdown.options[0].image = new(Texture2D.whiteTexture, new(0f, 0f, 1f, 1f), Vector2.zero);
        dropdown.RefreshShownValue();
        Assert.True(dropdown.captionImage.enabled);
        dropdown.ClearOptions();
        Assert.Equal(("", false), (dropdown.captionText.text, dropdown.captionImage.enabled));
    }

    /// <summary>In the middle of a small screen, where the options fit neither below nor above it.</summary>
    [Fact]
    public void AllOfManyOptionsAreWithinReach()
    {
        Dropdown dropdown = Add<Image>(0f, 0f, 120f, 24f).sceneObject.AddComponent<Dropdown>();
        dropdown.AddOptions(Enumerable.Range(0, 12).Select(i => new DropdownOption($"{i}")));
        dropdown.value = 9;
        Person.Wait(1);
        Person.Click(128f, 96f);
        Assert.Equal("9", EventSystem.current.selected!.name);
        Assert.InRange(EventSystem.current.selected.transform.position.y, 0f, 80f);
        Person.Point(128f, 40f);
        Person.Turn(-100f);
        Person.Click(128f, 5f);
        Assert.Equal(11, dropdown.value);

        // Keys do not lead to what is not seen.
        Person.Type(KeyCode.Return);
        Person.Type([.. Enumerable.Repeat(KeyCode.UpArrow, 11)]);
        Assert.Equal("0", EventSystem.current.selected!.name);
        Assert.InRange(EventSystem.current.selected.transform.position.y, 0f, 84f);
    }
}
