/*
 * Checks the helpers that attach event callbacks to elements and those that convert between screen
 * positions, local positions and sizes. Elements are placed relative to the middle of the screen,
 * which is why expected values are built from Width / 2 and Height / 2. The event test counts
 * calls in one list that grows from step to step.
 */
using Engine;
using Engine.Events;
using Engine.UI;
using VoskPallad;

namespace GameTests.Extensions;

public sealed class ElementExtensionTests : UITest
{
    [Fact]
    public void TriggersReceiveAndSendEvents()
    {
        Image panel = Add<Image>(0f, 0f, 100f, 100f),
            inner = Add<Image>(0f, 0f, 50f, 50f, panel);
        EventTrigger trigger = panel.sceneObject.AddComponent<EventTrigger>();
        var receivedEvents = new List<EventData?>();
        // The same callback is added twice and both entries count, so one click adds two events.
        Assert.True(
            trigger.AddTrigger(EventKind.PointerClick, receivedEvents.Add)
                && trigger.AddTrigger(EventKind.PointerClick, receivedEvents.Add)
        );
        Click(0f, 0f);
        Assert.Equal(2, receivedEvents.Count);
        // The inner image has no handler, so the search goes up to the panel. The trigger has an
        // entry for clicks only, hence no handler for dragging.
        Assert.Equal(
            (panel.sceneObject, null),
            (inner.sceneObject.GetClickEventHandler(), inner.sceneObject.GetDragEventHandler())
        );
        var click = (PointerEventData)receivedEvents[0]!;
        Assert.Equal((true, false), (panel.sceneObject.ExecuteClick(click), panel.sceneObject.ExecuteBeginDrag(click)));
        Assert.Equal(4, receivedEvents.Count);
        Assert.True(trigger.RemoveAll());
        Assert.Null(inner.sceneObject.GetClickEventHandler());

        InputField field = Add<Image>(0f, 70f, 100f, 20f).sceneObject.AddComponent<InputField>();
        // Succeeds without a trigger to remove, and must not create one on the way.
        Assert.True(field.RemoveTriggerListener());
        Assert.Null(field.GetComponent<EventTrigger>());
        field.AddTriggerListener(receivedEvents.Add);
        Click(0f, 70f);
        Assert.Equal(5, receivedEvents.Count);
    }

    [Fact]
    public void ScreenPositionsAndSizesAreConverted()
    {
        Image element = Add<Image>(50f, 0f, 100f, 50f),
            other = Add<Image>(0f, 0f, 10f, 10f);
        DrawFrame();
        RectTransform rectTransform = element.rectTransform;
        // This camera renders other screens.
        new SceneObject("UICamera") { tag = "UICamera" }
            .AddComponent<Camera>()
            .transform.position = new(500f, 0f, 0f);
        // The element is 100 wide and its middle lies 50 to the right, so it spans from Width / 2
        // to Width / 2 + 100.
        Assert.True(rectTransform.Contains(Width / 2 + 99, Height / 2) && !rectTransform.Contains(Width / 2 - 1, Height / 2));
        // Measured from the middle of the element: 60 - 50 = 10 and 5 - 0 = 5. The depth of 7 is
        // dropped.
        AssertNear(new(10f, 5f, 0f), rectTransform.ScreenPointToLocalPointInRectangle(new(Width / 2 + 60, Height / 2 + 5, 7f)));
        AssertNear(new(3f, 4f, 0f), rectTransform.ScreenPointToWorldPointInRectangle(new(3f, 4f, 7f)));
        rectTransform.SetUIWidth(30f);
        rectTransform.SetUIHeight(20f);
        other.rectTransform.CopyRectTransform(rectTransform);
        Assert.Equal((new Vector2(30f, 20f), rectTransform.position), (other.rectTransform.rect.size, other.transform.position));
        element.transform.localScale = new(2f, 2f, 1f);
        // Scaled by 2, the size of 30 by 20 becomes 60 by 40. Around the middle at 50, the left
        // edge is at 50 - 30 = 20.
        Assert.Equal(new Rect(Width / 2 + 20, Height / 2 - 20, 60f, 40f), rectTransform.WorldRect());
        (other.transform.localScale, other.rectTransform.pivot) = (new(-1f, 1f, 1f), new(0f, 0.5f));
        // The negative scale mirrors the element to the left of its pivot. The width must stay
        // positive, with the pivot at the right edge.
        Assert.Equal(
            (30f, other.transform.position.x),
            (other.rectTransform.WorldRect().width, other.rectTransform.WorldRect().xMax)
        );
        (other.transform.localScale, other.rectTransform.pivot) = (Vector3.one, new(0.5f, 0.5f));
        other.rectTransform.SetParent(rectTransform, false);
        (other.rectTransform.anchorMin, other.rectTransform.anchorMax) = (Vector2.zero, Vector2.one);
        other.rectTransform.sizeDelta = other.rectTransform.anchoredPosition = Vector2.zero;
        Assert.Equal(rectTransform.WorldRect(), other.rectTransform.WorldRect());

        ColumnLayout column = element.sceneObject.AddComponent<ColumnLayout>();
        (column.spacing, other.rectTransform.anchoredPosition) = (3f, new(77f, 0f));
        // Lays out at once, without a frame, so the column replaces the position of 77
        // immediately.
        rectTransform.RebuildAll();
        Assert.NotEqual(77f, other.rectTransform.anchoredPosition.x);

        // A world-space canvas has its own camera.
        canvas.renderMode = CanvasMode.World;
        canvas.worldCamera = new SceneObject("Eye").AddComponent<Camera>();
        // The camera looks at the element from 100 units in front, so the element is in the middle
        // of the screen and the corner is outside it.
        canvas.worldCamera.transform.position = rectTransform.position - 100f * Vector3.forward;
        Assert.True(rectTransform.Contains(Width / 2, Height / 2) && !rectTransform.Contains(1f, 1f));
    }
}
