using Engine;
using Engine.Platform;
using Engine.UI;
using EngineTests;

namespace GameTests;

public sealed class UITriggerTests : UITest
{
    readonly List<string> heard = [];

    [Fact]
    public void ClicksAreSingleOrDouble()
    {
        UITrigger trigger = Add("it");
        Click(0f, 0f);
        Heard("it click");
        Click(0f, 0f, button: 1);
        Heard();
        trigger.onDoubleClick.AddEventListener(_ => heard.Add("it double"));
        trigger.doubleClickTime = 1000f;
        Click(0f, 0f);
        Heard();
        Click(0f, 0f);
        Heard("it double");
        Click(0f, 0f);
        trigger.doubleClickTime = 0f;
        Person.Wait(1);
        Heard("it click");
        // Two clicks that are slightly too slow for a double click.
        trigger.doubleClickTime = 1000f;
        Click(0f, 0f);
        Person.Press();
        trigger.doubleClickTime = 0f;
        Person.LetGo();
        Heard("it click", "it click");
        trigger.interactable = false;
        Click(0f, 0f);
        Heard();

        // A pending click is discarded if the trigger is disabled.
        trigger.interactable = true;
        trigger.doubleClickTime = 1000f;
        Click(0f, 0f);
        trigger.interactable = false;
        trigger.doubleClickTime = 0f;
        Person.Wait(1);
        trigger.interactable = true;
        Person.Wait(1);
        Heard();
    }

    [Fact]
    public void AHeldPressIsReportedOnceAndAgainAndAgain()
    {
        UITrigger trigger = Add("it");
        trigger.longPointerDownTime = trigger.longPointerDownContinueTime = 0f;
        trigger.onLongPointerDown.AddEventListener(_ => heard.Add("long"));
        Person.Point(Width / 2, Height / 2);
        Person.Press();
        Person.Wait(3);
        Heard("long");
        trigger.onLongPointerContinueDown.AddEventListener(_ => heard.Add("still"));
        Person.Wait(2);
        Heard("still", "still");
        Person.LetGo();
        heard.Clear();
        Person.Wait(2);
        Heard();

        // A panel that the first event closes receives no further events.
        trigger.onLongPointerDown.AddEventListener(_ => trigger.sceneObject.SetActive(false));
        Person.Press();
        Heard("long");
    }

    [Fact]
    public void ADragMovesTheListAndIsNoClick()
    {
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        Image list = Add<Image>(0f, -100f, 100f, 300f, view);
        view.content = list.rectTransform;
        UITrigger trigger = Add("it", list);
        Assert.Same(view, trigger.scrollView);
        trigger.onBeginDrag.AddEventListener(_ => heard.Add("begin"));
        trigger.onEndDrag.AddEventListener(_ => heard.Add("end"));
        trigger.onLongPointerDown.AddEventListener(_ => heard.Add("long"));
        trigger.onBeginDrag.AddEventListener(_ => trigger.longPointerDownTime = 0f);
        trigger.rectTransform.sizeDelta = new(100f, 300f);
        Pull(0f, -20f, 0f, 20f);
        Assert.InRange(list.rectTransform.anchoredPosition.y, -75f, -60f);
        Person.LetGo();
        Heard("begin", "end");
        trigger.onLongPointerDown.Clear();
        view.StopMovement();
        Person.Turn(-1f);
        Assert.InRange(list.rectTransform.anchoredPosition.y, -15f, 0f);
        trigger.isClickByDrag = true;
        Pull(0f, -20f, 0f, 20f);
        Person.LetGo();
        Heard("begin", "it click", "end");
    }

    /// <summary>A script may assign the list that is on the same object as the trigger.</summary>
    [Fact]
    public void ATriggerOnAListDoesNotDisturbIt()
    {
        UITrigger trigger = Add("it");
        ScrollView view = trigger.sceneObject.AddComponent<ScrollView>();
        view.content = Add<Image>(0f, 0f, 100f, 500f, view).rectTransform;
        trigger.scrollView = view;
        Pull(0f, -20f, 0f, 20f);
        Assert.True(view.isDragged);
        Person.LetGo();
        Assert.False(view.isDragged);
    }

    [Theory]
    [InlineData("hidden")]
    [InlineData("destroyed")]
    [InlineData("destroyed by the release")]
    [InlineData("switched off")]
    public void AListIsLetGoWhateverBecomesOfTheEntryThatIsDragged(string what)
    {
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        Image list = Add<Image>(0f, 0f, 100f, 500f, view);
        view.content = list.rectTransform;
        UITrigger trigger = Add("it", list);
        Pull(0f, -20f, 0f, 20f);
        float pulled = list.rectTransform.anchoredPosition.y;
        if (what == "hidden")
            trigger.sceneObject.SetActive(false);
        else if (what == "destroyed")
            Engine.Object.DestroyImmediate(trigger.sceneObject);
        else if (what == "destroyed by the release")
            trigger.onPointerUp.AddEventListener(_ => Engine.Object.Destroy(trigger.sceneObject));
        else
            trigger.interactable = false;
        Person.Point(Width / 2, Height / 2 + 40);
        Assert.Equal(what == "switched off" ? 0f : 20f, list.rectTransform.anchoredPosition.y - pulled, 0.01f);
        Assert.True(view.isDragged);
        Person.LetGo();
        Assert.False(view.isDragged);
        Heard();
    }

    /// <summary>A script may show an element under the pointer during a drag, and must be notified to hide it.</summary>
    [Theory]
    [InlineData("nothing", 1)]
    [InlineData("disabled", 1)]
    [InlineData("hidden", 0)]
    [InlineData("hidden for a moment", 0)]
    public void EachDragThatBeginsEndsOnce(string what, int endsAtRelease)
    {
        UITrigger trigger = Add("it");
        trigger.onBeginDrag.AddListener(_ => heard.Add("begin"));
        trigger.onEndDrag.AddListener(_ => heard.Add("end"));
        Pull(0f, 0f, 20f, 0f);
        Switch(trigger, what);
        Assert.Equal(1 - endsAtRelease, heard.Count(each => each == "end"));
        trigger.onDrag.AddListener(_ => heard.Add("drag"));
        Person.Point(Width / 2 + 10, Height / 2);
        Person.LetGo();
        Heard(what == "nothing" ? ["begin", "drag", "end"] : ["begin", "end"]);
    }

    /// <summary>A script may show an element while a button is pressed or hovered, and must be notified to hide it.</summary>
    [Theory]
    [InlineData("nothing", "enter down", "up exit")]
    [InlineData("disabled", "enter down", "up exit")]
    [InlineData("hidden", "enter down exit", "up")]
    [InlineData("hidden for a moment", "enter down", "up exit")]
    public void EachPressAndEachVisitThatBeginsEndsOnce(string what, string before, string atRelease)
    {
        UITrigger trigger = Add("it");
        trigger.onEnter.AddListener(_ => heard.Add("enter"));
        trigger.onExit.AddListener(_ => heard.Add("exit"));
        trigger.onPointerDown.AddListener(_ => heard.Add("down"));
        trigger.onPointerUp.AddListener(_ => heard.Add("up"));
        Person.Point(Width / 2, Height / 2);
        Person.Press();
        Switch(trigger, what);
        Person.Wait(1);
        Heard(before.Split(' '));
        Person.Point(0f, 0f);
        Person.LetGo();
        Assert.Equal(atRelease, string.Join(' ', heard.Order().Reverse()));
    }

    [Fact]
    public void OfTwoFingersOnAnEntryTheOneThatPullsTheListKeepsIt()
    {
        InputEvents.HasTouchScreen = true;
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        Image list = Add<Image>(0f, 0f, 100f, 500f, view);
        view.content = list.rectTransform;
        UITrigger trigger = Add("it", list);
        var middle = new Vector2(Width / 2, Height / 2);
        Person.Do(() => InputEvents.FingerDown(0, middle));
        Person.Do(() => InputEvents.FingerMove(0, middle + Vector2.up * 20f));
        Person.Do(() => InputEvents.FingerDown(1, middle));
        float pulled = list.rectTransform.anchoredPosition.y;
        trigger.sceneObject.SetActive(false);
        Person.Do(() => InputEvents.FingerMove(0, middle + Vector2.up * 30f));
        Assert.Equal(10f, list.rectTransform.anchoredPosition.y - pulled, 0.01f);
        Person.Do(() => InputEvents.FingerUp(0), () => InputEvents.FingerUp(1));
        Assert.False(view.isDragged);
    }

    [Fact]
    public void EventsArePassedOnToWhatLiesBehind()
    {
        UITrigger behind = Add("behind"),
            before = Add("before");
        before.onClick.AddListener(_ => heard.Add("not counted"));
        before.isNotifyNext = true;
        Click(0f, 0f);
        Heard("before click", "not counted", "behind click");
        Assert.False(before.HasNotifiedNext);
        before.onClick.Clear();
        before.onClick.AddListener(_ => heard.Add("not counted"));
        Click(0f, 0f);
        Heard("not counted");

        // The element behind continues to receive the drag if the trigger disappears.
        before.onBeginDrag.AddEventListener(_ => { });
        behind.onDrag.AddEventListener(_ => heard.Add("behind drag"));
        behind.onEndDrag.AddEventListener(_ => heard.Add("behind end"));
        Pull(0f, 0f, 20f, 0f);
        before.sceneObject.SetActive(false);
        heard.Clear();
        Person.Point(Width / 2 + 30, Height / 2);
        Person.LetGo();
        Heard("behind drag", "behind end");
    }

    /// <summary>The trigger covers a list and passes drags to it.</summary>
    [Theory]
    [InlineData("alone")]
    [InlineData("hides itself")]
    [InlineData("destroys itself")]
    [InlineData("is switched off")]
    public void WhoHasTakenADragOverHearsOfItsEnd(string what)
    {
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        view.content = Add<Image>(0f, 0f, 100f, 500f, view).rectTransform;
        UITrigger before = Add("before");
        before.isNotifyNext = true;
        before.onBeginDrag.AddEventListener(_ => { });
        if (what == "hides itself")
            before.onEndDrag.AddEventListener(_ => before.sceneObject.SetActive(false));
        else if (what == "destroys itself")
            before.onPointerUp.AddEventListener(_ => Engine.Object.Destroy(before.sceneObject));
        Pull(0f, 0f, 0f, 20f);
        Assert.True(view.isDragged);
        before.interactable = what != "is switched off";
        Person.LetGo();
        Assert.False(view.isDragged);
    }

    /// <summary>The trigger covers a button and passes events to it.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AButtonBehindATriggerDoesNotStayPressed(bool isHidden)
    {
        Button button = Add<Image>(0f, 0f, 60f, 60f).sceneObject.AddComponent<Button>();
        UITrigger before = Add("before");
        before.isNotifyNext = true;
        before.onEnter.AddEventListener(_ => { });
        before.onPointerDown.AddEventListener(_ => { });
        Person.Point(Width / 2, Height / 2);
        Assert.Equal(ControlState.Highlighted, button.state);
        Person.Press();
        Assert.Equal(ControlState.Pressed, button.state);
        if (isHidden)
            before.sceneObject.SetActive(false);
        Person.Point(0f, 0f);
        Person.LetGo();
        Assert.Equal(ControlState.Selected, button.state);
    }

    [Fact]
    public void WhatItsOwnClickHasHiddenIsNotPressedWhenItComesBack()
    {
        UITrigger trigger = Add("it");
        trigger.onClick.AddEventListener(_ => trigger.sceneObject.SetActive(false));
        Click(0f, 0f);
        Heard("it click");
        trigger.sceneObject.SetActive(true);
        Assert.False(trigger.hasSelected);
    }

    [Fact]
    public void AListenerMayDestroyTheTriggerOrEverything()
    {
        UITrigger trigger = Add("it");
        trigger.onClick.AddEventListener(_ => Engine.Object.DestroyImmediate(canvas.sceneObject));
        Click(0f, 0f);
        Person.Wait(2);
        Heard("it click");
    }

    UITrigger Add(string name, Component? parent = null)
    {
        Image area = Add<Image>(0f, 0f, 60f, 60f, parent);
        UITrigger trigger = area.sceneObject.AddComponent<UITrigger>();
        trigger.onClick.AddEventListener(_ => heard.Add($"{name} click"));
        Frame.Run(0.0);
        return trigger;
    }

    static void Switch(UITrigger trigger, string what)
    {
        if (what == "disabled")
            trigger.interactable = false;
        if (what.StartsWith("hidden", StringComparison.Ordinal))
            trigger.sceneObject.SetActive(false);
        if (what == "hidden for a moment")
            trigger.sceneObject.SetActive(true);
    }

    void Heard(params string[] expected)
    {
        Assert.Equal(expected, heard);
        heard.Clear();
    }
}
