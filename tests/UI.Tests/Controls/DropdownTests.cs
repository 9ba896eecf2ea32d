/*
 * Checks opening, choosing, closing and placing the option list of a dropdown, by pointer, keys
 * and code. While open, the list is a child of the dropdown named "List", which some tests look up
 * to see where it is or whether it exists. Several tests put a button next to or behind the list
 * and count its clicks, to prove that input meant for the list does not reach it. Most steps wait
 * a frame or more after a change, so that layout and list can catch up.
 */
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
    public void OptionIsSelectedByPointerOrKeys()
    {
        // The mask of a surrounding list does not clip the options.
        RectMask maskedList = Add<RectMask>(0f, 60f, 120f, 24f);
        Dropdown dropdown = Add<Image>(0f, 0f, 120f, 24f, maskedList).sceneObject.AddComponent<Dropdown>();
        dropdown.captionText = Add<Label>(0f, 0f, 110f, 24f, dropdown);
        (dropdown.captionText.fontSize, dropdown.captionText.color) = (16f, Color.black);
        // This button is covered by the list and drawn after the dropdown.
        int clicks = 0;
        Add<Image>(0f, 0f, 200f, 60f).sceneObject.AddComponent<Button>().onClick.AddListener(() => clicks++);
        dropdown.AddOptions([new("渡口"), new("Lighthouse"), new("Forest")]);
        // Starts at -1, so that a missing notification differs from option 0.
        int selectedIndex = -1;
        dropdown.onValueChanged.AddListener(value => selectedIndex = value);
        InputSimulator.Wait(1);
        Assert.Equal("渡口", dropdown.captionText.text);

        InputSimulator.Click(128f, 156f);
        // Gives the list time to appear completely before the image comparison.
        InputSimulator.Wait(30);
        Reference.Check(DrawFrame(), "Dropdown");
        // This point is on the second option and also on the button behind it, which reaches from
        // y = 66 to 126. Only the option may react.
        InputSimulator.Click(128f, 106f);
        Assert.Equal((1, 0, false), (selectedIndex, clicks, dropdown.isShown));
        Assert.Equal("Lighthouse", dropdown.captionText.text);

        // A press outside of the list only closes the list.
        InputSimulator.Click(128f, 156f);
        Assert.True(dropdown.isShown);
        // On the button but left of the list, which has the dropdown's width of 120 pixels. The
        // press is used up by closing the list.
        InputSimulator.Click(40f, 96f);
        Assert.Equal((false, 0), (dropdown.isShown, clicks));
        dropdown.Select();
        // Return opens the list at option 1 and the arrow moves to option 0. Escape then discards
        // that move, so the value stays 1.
        InputSimulator.Type(KeyCode.Return, KeyCode.UpArrow);
        Assert.True(dropdown.isShown);
        InputSimulator.Type(KeyCode.Escape);
        Assert.Equal((false, 1), (dropdown.isShown, dropdown.value));
        // Arrow keys do not select controls behind the list.
        InputSimulator.Type(KeyCode.Return, KeyCode.DownArrow, KeyCode.DownArrow, KeyCode.Return);
        Assert.Equal((false, 2, 0), (dropdown.isShown, dropdown.value, clicks));
        dropdown.value = 1;
        // Puts the dropdown at y = 96 - 80 = 16, so just 4 pixels remain below its lower edge.
        maskedList.rectTransform.anchoredPosition = new(0f, -80f);
        InputSimulator.Wait(1);
        InputSimulator.Click(128f, 16f);
        // The list opens upwards, because there is no space below the dropdown.
        InputSimulator.Click(128f, 90f);
        // Option 0 is still at the top when the list opens upwards, so the highest point of the
        // list selects it.
        Assert.Equal(0, selectedIndex);

        // The copy of an open dropdown is closed.
        dropdown.Show();
        // Copies the dropdown with its list as a child. The copy has to get rid of that list,
        // while the one of the source stays open.
        Dropdown copy = Engine.Object.Instantiate(dropdown, canvas.transform);
        InputSimulator.Wait(1);
        Assert.Equal((true, false), (dropdown.isShown, copy.transform.Find("List").Exists()));
        dropdown.Hide();

        dropdown.captionImage = Add<Image>(0f, 0f, 10f, 10f);
        dropdown.options[0].image = new(Texture2D.whiteTexture, new(0f, 0f, 1f, 1f), Vector2.zero);
        // Editing an option directly does not update the caption, so the refresh is needed before
        // the image is checked.
        dropdown.RefreshShownValue();
        Assert.True(dropdown.captionImage.enabled);
        dropdown.ClearOptions();
        // Without options there is nothing to show: the text is emptied and the image is hidden.
        Assert.Equal(("", false), (dropdown.captionText.text, dropdown.captionImage.enabled));
    }

    /// <summary>The dropdown is in the center of a small screen, where the options fit neither below nor above it.</summary>
    [Fact]
    public void LongOptionListIsScrollable()
    {
        Dropdown dropdown = Add<Image>(0f, 0f, 120f, 24f).sceneObject.AddComponent<Dropdown>();
        dropdown.AddOptions(Enumerable.Range(0, 12).Select(i => new DropdownOption($"{i}")));
        dropdown.value = 9;
        InputSimulator.Wait(1);
        InputSimulator.Click(128f, 96f);
        // The list opens with the current value selected and scrolled into view, below the
        // dropdown's lower edge at y = 84.
        Assert.Equal("9", EventSystem.current.selected!.name);
        Assert.InRange(EventSystem.current.selected.transform.position.y, 0f, 80f);
        InputSimulator.Point(128f, 40f);
        // Far more than the list can scroll, so it stops at its end and the last option, 11, is at
        // the bottom of the window.
        InputSimulator.Scroll(-100f);
        InputSimulator.Click(128f, 5f);
        Assert.Equal(11, dropdown.value);

        // Arrow keys scroll to the selected option.
        InputSimulator.Type(KeyCode.Return);
        // Eleven steps lead from option 11 to option 0, which is out of view when the list opens.
        InputSimulator.Type([.. Enumerable.Repeat(KeyCode.UpArrow, 11)]);
        Assert.Equal("0", EventSystem.current.selected!.name);
        Assert.InRange(EventSystem.current.selected.transform.position.y, 0f, 84f);
    }

    /// <summary>The options are displayed above the screen and are not part of its layout.</summary>
    [Fact]
    public void OpenListDoesNotChangeLayout()
    {
        canvas.sceneObject.AddComponent<ColumnLayout>();
        Dropdown dropdown = Add<Image>(0f, 0f, 120f, 24f).sceneObject.AddComponent<Dropdown>();
        // The list becomes a child of the dropdown, so this layout would arrange it and the column
        // layout could grow with it if the list took part.
        dropdown.sceneObject.AddComponent<RowLayout>();
        dropdown.AddOptions([new("a"), new("b")]);
        int clicks = 0;
        Image below = Add<Image>(0f, 0f, 120f, 24f);
        below.sceneObject.AddComponent<Button>().onClick.AddListener(() => clicks++);
        // The layouts must have settled before the positions are recorded, otherwise the
        // comparison would report their first pass.
        InputSimulator.Wait(2);
        Rect rectBefore = ScreenRect(dropdown.transform),
            belowRectBefore = ScreenRect(below.transform);
        dropdown.Show();
        InputSimulator.Wait(2);
        Assert.Equal((rectBefore, belowRectBefore), (ScreenRect(dropdown.transform), ScreenRect(below.transform)));
        Assert.Equal(rectBefore.x, ScreenRect(dropdown.transform.Find("List")!).x, 0.01f);
        // The corner of the window is outside of the list, so this closes it and reaches no
        // control.
        InputSimulator.Click(Width - 2f, 2f);
        Assert.Equal((false, 0), (dropdown.isShown, clicks));
    }

    [Fact]
    public void KeyThatClosesListIsNotSentToGame()
    {
        Dropdown dropdown = Add<Image>(0f, 0f, 120f, 24f).sceneObject.AddComponent<Dropdown>();
        dropdown.AddOptions([new("a"), new("b")]);
        foreach (KeyCode key in (KeyCode[])[KeyCode.Escape, KeyCode.Return])
        {
            // Each key needs an open list: Escape cancels it and Return confirms an option.
            // Neither the press nor the release may be visible to game code.
            dropdown.Show();
            InputSimulator.Type(key);
            Assert.Equal((false, false, false), (dropdown.isShown, Input.GetKeyDown(key), Input.GetKeyUp(key)));
        }
        // With the list closed, the same key has to arrive again. This shows that it was held back
        // only for the list.
        InputSimulator.Type(KeyCode.Escape);
        Assert.True(Input.GetKeyDown(KeyCode.Escape));
    }

    [Fact]
    public void ListFollowsDropdownAndClosesWhenOptionsChange()
    {
        Dropdown dropdown = Add<Image>(0f, 60f, 120f, 24f).sceneObject.AddComponent<Dropdown>();
        dropdown.AddOptions([new("a"), new("b"), new("c")]);
        dropdown.Show();
        Transform list = dropdown.transform.Find("List")!;
        dropdown.rectTransform.anchoredPosition = new(0f, -80f);
        InputSimulator.Wait(1);
        // The dropdown is now near the lower edge of the window. A list that only moved along and
        // still opened downwards would have its lower edge below 0.
        Assert.InRange(ScreenRect(list).y, 0f, Height);
        dropdown.ClearOptions();
        dropdown.AddOptions([new("x")]);
        // The selected option disappears with the list, so the selection returns to the dropdown
        // instead of pointing to a removed object.
        Assert.Equal((false, 0, dropdown.sceneObject), (dropdown.isShown, dropdown.value, EventSystem.current.selected));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ListClosesWhenDropdownIsDisabledOrRemoved(bool isDisabled)
    {
        Dropdown dropdown = Add<Image>(0f, 60f, 120f, 24f).sceneObject.AddComponent<Dropdown>();
        dropdown.AddOptions([new("a"), new("b")]);
        dropdown.Show();
        // Both cases end the list without any input: the dropdown can no longer be used, or it
        // leaves the canvas while its list is open.
        if (isDisabled)
            dropdown.interactable = false;
        else
            dropdown.transform.SetParent(null);
        InputSimulator.Wait(1);
        Assert.False(dropdown.isShown);
    }

    /// <summary>
    /// Transforms only the lower left corner and takes the size unchanged, so the result is right
    /// for elements without rotation and with a scale of 1.
    /// </summary>
    static Rect ScreenRect(Transform element)
    {
        Rect rect = ((RectTransform)element).rect;
        Vector3 corner = element.TransformPoint(new(rect.x, rect.y, 0f));
        return new(corner.x, corner.y, rect.width, rect.height);
    }
}
