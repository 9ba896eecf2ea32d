/*
 * Tests toggles, sliders, link text and two hit areas by building them in a scene and sending
 * simulated input to them. The inherited helpers place elements and click or drag at offsets from
 * the screen centre. Each test then compares recorded callbacks, widget state or a reference image
 * with the expected outcome. Input and layout build up within a test, so the order of the steps
 * matters: a later click or key press starts from the value and selection that the earlier ones
 * left.
 */
using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests;
using EngineTests.Rendering;
using HalvornComponent.Rumtime;

namespace GameTests;

public sealed class WidgetTests : UITest
{
    [Fact]
    public void OneToggleOfGroupIsOn()
    {
        UIToggleGroup group = Add<UIToggleGroup>(0f, 0f, 10f, 10f);
        var changes = new List<string>();
        // The toggles are 40 wide and centred at x = -50, 0 and 50, so a click at one of these
        // positions hits exactly one of them.
        UIToggle[] toggles = [.. Enumerable.Range(0, 3).Select(AddToggle)];
        Click(-50f, 0f);
        Click(0f, 0f);
        // The second click reports the old toggle's False before the new toggle's True, so
        // listeners never see two toggles on at the same time.
        Assert.Equal(["0 True", "0 False", "1 True"], changes);
        Assert.Equal([toggles[1]], group.ActiveToggles());
        Assert.Equal([false, true, false], toggles.Select(toggle => toggle.sel_go_list[0].activeSelf));
        changes.Clear();

        // A click on the active toggle keeps it on and reports the value again.
        Click(0f, 0f);
        Assert.Equal(["1 True"], changes);
        int clicks = 0;
        toggles[2].onClicked.AddListener(() => clicks++);
        // A filter that returns false still lets onClicked fire but blocks the change of value,
        // hence one click and isOn false.
        toggles[2].filterEvent = () => false;
        Click(50f, 0f);
        Assert.Equal((1, false), (clicks, toggles[2].isOn));
        Engine.Object.DestroyImmediate(toggles[2]);
        // Switching everything off by code works although allowSwitchOff is false. That setting
        // only keeps a user's click from emptying the group.
        group.SetAllTogglesOff(sendCallback: false);
        Assert.False(group.AnyTogglesOn());
        Assert.False(group.allowSwitchOff);
        // With this flag set, the loss of a member makes the group restore a valid state. Only
        // toggle 1 is left after the removal, so it is switched on.
        group.m_EnsureValidState = true;
        Engine.Object.DestroyImmediate(toggles[0]);
        Assert.True(toggles[1].isOn);
        // Destroying a toggle also takes it out of its group, and the group rejects notifications
        // about toggles that are not members.
        Assert.Throws<ArgumentException>(() => group.NotifyToggleOn(toggles[0], true));

        UIToggle AddToggle(int i)
        {
            UIToggle toggle = Add<Image>(i * 50f - 50f, 0f, 40f, 40f).sceneObject.AddComponent<UIToggle>();
            toggle.sel_go_list = [new SceneObject("mark")];
            toggle.onValueChanged.AddListener(on => changes.Add($"{i} {on}"));
            toggle.group = group;
            return toggle;
        }
    }

    [Fact]
    public void OneToggleOfGroupIsOnAfterReactivation()
    {
        UIToggleGroup group = Add<UIToggleGroup>(0f, 0f, 10f, 10f);
        // The tabs are children of the group object, so hiding the group hides them as well.
        UIToggle[] tabs =
        [
            .. Enumerable.Range(0, 3).Select(_ => Add<Image>(0f, 0f, 40f, 40f, group).sceneObject.AddComponent<UIToggle>()),
        ];
        foreach (UIToggle tab in tabs)
            tab.group = group;
        tabs[0].isOn = true;
        // Tab 0 is hidden while it is on. When it comes back, it must give way to tab 1, which was
        // selected in the meantime.
        tabs[0].sceneObject.SetActive(false);
        tabs[1].isOn = true;
        tabs[0].sceneObject.SetActive(true);
        Assert.Equal([tabs[1]], group.ActiveToggles());

        // Scripts select a toggle before they open the screen.
        foreach (int selectedIndex in (int[])[2, 0])
        {
            group.sceneObject.SetActive(false);
            // The selection changes while the whole group is inactive. The newest choice has to
            // win on reopening, whether it comes after the old one in the list (1 to 2) or before
            // it (2 to 0).
            tabs[selectedIndex].isOn = true;
            group.sceneObject.SetActive(true);
            Assert.Equal([tabs[selectedIndex]], group.ActiveToggles());
        }
        group.sceneObject.SetActive(false);
        // Suppressing the callback must not stop the group from learning about the new selection.
        tabs[1].ForceSet(true, sendCallback: false);
        group.sceneObject.SetActive(true);
        Assert.Equal([tabs[1]], group.ActiveToggles());
    }

    /// <summary>
    /// The toggle's own object is in both lists, which ask for opposite states. The expected
    /// results let normal_go_list decide: hidden when on, shown when off. Switching off must also
    /// work while the object is inactive.
    /// </summary>
    [Fact]
    public void ToggleMayHideItself()
    {
        UIToggle toggle = Add<Image>(0f, 0f, 40f, 40f).sceneObject.AddComponent<UIToggle>();
        toggle.sel_go_list.Add(toggle.sceneObject);
        toggle.normal_go_list.Add(toggle.sceneObject);
        toggle.isOn = true;
        Assert.False(toggle.sceneObject.activeSelf);
        toggle.isOn = false;
        Assert.True(toggle.sceneObject.activeSelf);
    }

    /// <summary>
    /// The orbit camera does not rotate while the pointer drags an element, unless the camera needs no mouse button.
    /// </summary>
    [Theory]
    [InlineData(MouseButton.Left, false)]
    [InlineData(MouseButton.None, true)]
    public void SliderDragDoesNotRotateCamera(MouseButton button, bool isExpectedToRotate)
    {
        UISlider slider = Add<Image>(0f, 0f, 100f, 20f).sceneObject.AddComponent<UISlider>();
        var orbit = new SceneObject("eye").AddComponent<DemoConfigurableMouseOrbit>();
        (orbit.target, orbit.mouseButton, orbit.lockCursor) = (new SceneObject("target").transform, button, false);
        // Drag leaves the button pressed, so the pointer still counts as being over the GUI until
        // Release is called. The slider spans x = -50 to 50, so ending at 0 gives the value 0.5.
        Drag(-40f, 0f, 0f, 0f);
        Assert.Equal((true, isExpectedToRotate), (orbit.isMouseOverGUI(), orbit.x != 0f));
        Assert.Equal(0.5f, slider.value, 0.05f);
        InputSimulator.Release();
        Assert.False(orbit.isMouseOverGUI());
    }

    [Fact]
    public void SliderFollowsPointerAndArrowKeys()
    {
        UISlider slider = Add<Image>(0f, 0f, 100f, 20f).sceneObject.AddComponent<UISlider>();
        Image fill = Add<Image>(0f, 0f, 0f, 0f, slider),
            handle = Add<Image>(0f, 0f, 10f, 20f, slider);
        (slider.fillRect, slider.handleRect) = (fill.rectTransform, handle.rectTransform);
        slider.maxValue = 10f;
        // The slider spans x = -50 to 50 and its values run from 0 to 10, so x = 20 gives (20 +
        // 50) / 100 * 10 = 7, and the fill covers 70 of 100 units.
        Click(20f, 0f);
        Assert.Equal(7f, slider.value, 0.01f);
        Assert.Equal(70f, fill.rectTransform.rect.width, 0.1f);
        // The handle keeps its offset to the pointer, even if it is scaled.
        handle.transform.localScale = new(2f, 2f, 1f);
        // The handle is centred at x = 20 and, at double scale, reaches from 10 to 30, so 27 grabs
        // it 7 units off its centre. At pointer position 37 the centre is at 30, which is 8.
        // Without the offset the value would be 8.7.
        Drag(27f, 0f, 37f, 0f);
        Assert.Equal(8f, slider.value, 0.01f);
        handle.transform.localScale = Vector3.one;
        // The pointer ends far beyond the right edge, and the value is clamped to maxValue.
        Drag(32f, 0f, 400f, 0f);
        InputSimulator.Release();
        Assert.Equal(10f, slider.value);
        slider.wholeNumbers = true;
        // The slider is still selected from the drag, so it receives the keys. With whole numbers
        // each press moves the value by 1.
        InputSimulator.Type(KeyCode.LeftArrow, KeyCode.LeftArrow);
        Assert.Equal(8f, slider.value);
        // The slider may be vertical or mirrored.
        slider.transform.localRotation = Quaternion.Euler(0f, 0f, 90f);
        // After a quarter turn the values grow upwards on the screen, so the down arrow lowers the
        // value.
        InputSimulator.Type(KeyCode.DownArrow);
        Assert.Equal(7f, slider.value);
        (slider.transform.localRotation, slider.transform.localScale) = (Quaternion.identity, new(-1f, 1f, 1f));
        // Mirrored, the slider grows to the left, so the left arrow raises the value from 7 to 8.
        InputSimulator.Type(KeyCode.LeftArrow);
        Assert.Equal(8f, slider.value);
        slider.transform.localScale = Vector3.one;
        slider.reversed = true;
        // The same click that gave 7 before now counts from the other end: 10 - 7 = 3.
        Click(20f, 0f);
        Assert.Equal(3f, slider.value);
    }

    [Fact]
    public void ClickOpensLinkUnderPointer()
    {
        HyperLinkText label = Add<HyperLinkText>(25f, 0f, 300f, 80f);
        var openedLinks = new List<string>();
        label.SetUrlCallBack((url, name) => openedLinks.Add($"{url}={name}"));
        label.HyperLinkColor = Color.red;
        label.HyperLinkSelectColor = Color.green;
        const string Text = "<b>到 to</b> <link=map/3>Dark <i>Forest</i></link>\nor <link=home>家</link>";
        label.text = Text;
        Assert.Equal(Text, label.text);
        // The pure string drops tags, spaces and the line break, while the text property returns
        // the source unchanged.
        Assert.Equal("到toDarkForestor家", label.GetCurHyperLinkPureStr());
        // A frame has to pass after each text change before the links can be clicked at their new
        // places.
        InputSimulator.Wait(1);
        Click(-30f, 28f);
        // This point is inside the label but on no link. The callback still runs, with an empty
        // address and name, which is recorded as "=".
        Click(115f, -30f);
        Assert.Equal(["map/3=Dark Forest", "="], openedLinks);
        label.text = Text;
        InputSimulator.Wait(1);
        Reference.Check(Engine.Rendering.Device.Screen, "Links");

        // A link of the previous text cannot be clicked.
        label.text = "nothing but words here";
        InputSimulator.Wait(1);
        Click(-30f, 28f);
        Assert.Equal("=", openedLinks[^1]);

        // A text without rich text contains no links.
        label.text = Text;
        InputSimulator.Wait(1);
        label.supportRichText = false;
        label.text = new('i', 60);
        InputSimulator.Wait(1);
        // The label spans x = -125 to 175, so these clicks sweep the first line from end to end,
        // including the spot where the link used to be.
        for (float x = -120f; x < 170f; x += 20f)
        {
            Click(x, 28f);
            Assert.Equal("=", openedLinks[^1]);
        }
    }

    [Fact]
    public void TraceAreaIsDrawnAndHitAsCircle()
    {
        TraceAreaDrawing area = Add<TraceAreaDrawing>(0f, 0f, 120f, 120f);
        area.EdgeColor = Color.blue;
        InputSimulator.Wait(1);
        Reference.Check(Engine.Rendering.Device.Screen, "TraceArea");
        // The circle has radius 60. The first point is 54 from the centre and hits. The second is
        // about 70.7 away and misses, although it is inside the 120 x 120 rectangle.
        Assert.Single(EventSystem.current.RaycastAll(new(Width / 2 + 54f, Height / 2)));
        Assert.Empty(EventSystem.current.RaycastAll(new(Width / 2 + 50f, Height / 2 + 50f)));
    }

    [Fact]
    public void EmptyAreaReceivesClicks()
    {
        EmptyRaycast area = Add<EmptyRaycast>(0f, 0f, 50f, 50f);
        int clicks = 0;
        area.sceneObject.AddComponent<Button>().onClick.AddListener(() => clicks++);
        InputSimulator.Wait(1);
        Click(10f, 10f);
        Assert.Equal(1, clicks);
    }
}
