using System.Globalization;
using Engine.Events;

namespace Engine.UI;

// Displays the text with the composition of the input method, the caret and the selection.
public sealed partial class InputField
{
    const string Dot = "•";

    /// <summary>The free space around the text if the field creates its own label.</summary>
    const float Margin = 8f;

    /// <summary>The time in seconds for which the caret is visible, and then invisible.</summary>
    const double Blink = 0.5;

    static readonly TextGenerator generator = new();

    /// <summary>The positions of the displayed characters. See <see cref="TextGenerator.GetPlaces"/>.</summary>
    readonly List<Rect> places = [];

    /// <summary>The caret. It is stored, so that a copy of the field uses the copied caret.</summary>
    [Stored]
    CaretMark? mark;
    Label? prepared;
    string composed = "";
    double shownSince;
    TextSettings shownSettings;

    TextSettings Settings => textComponent!.GetGenerationSettings(textComponent.rectTransform.rect.size);

    /// <summary>The offset by which the field has scrolled its label. Copies of the field keep it, because their labels are scrolled, too.</summary>
    [Stored]
    Vector2 scrolled;

    /// <summary>The position that the field has given the scrolled label.</summary>
    [Stored]
    Vector2 scrolledPosition;

    /// <summary>Updates the composed text and the blinking of the caret.</summary>
    void Refresh(string composition)
    {
        if (composition != composed)
        {
            composed = composition;
            if (composed != "" && edit.Start != edit.End && !readOnly)
                Edit(() => edit.Insert(""));
            else
                Show();
        }
        if (mark.Exists())
            mark.IsCaretSeen = (Time.unscaledTime - shownSince) % (2 * Blink) < Blink;
    }

    /// <summary>Updates caret and scrolling if a layout or a script has changed the label. Runs after the layouts.</summary>
    void FollowLabel()
    {
        if (
            textComponent.Exists()
            && (Settings != shownSettings || textComponent.rectTransform.anchoredPosition != scrolledPosition)
        )
            Show();
    }

    void Show()
    {
        // A script may have destroyed the label while the player is writing.
        if (isFocused)
            FindLabel();
        if (!textComponent.Exists())
            return;
        if (prepared != textComponent)
            Prepare(textComponent);
        textComponent.wraps = multiLine;
        if (!isFocused)
            composed = "";
        int caret = ShownIndex(edit.Caret);
        string shown =
            contentType == InputContent.Password ? string.Concat(Enumerable.Repeat(Dot, ShownIndex(stored.Length))) : stored;
        shown = shown.Insert(caret, composed);
        textComponent.text = shown;
        if (placeholder.Exists())
            placeholder.enabled = shown == "";
        shownSince = Time.unscaledTime;
        if (!isActiveAndEnabled)
            return;
        FindPlaces();
        shownSettings = Settings;
        ShowMarks(caret);
    }

    void FindPlaces() => generator.GetPlaces(textComponent!.text, Settings, places);

    void ShowMarks(int caret)
    {
        if (mark is null && !isFocused)
            return;
        if (!mark.Exists())
            mark = CaretMark.Make(textComponent!);
        mark.enabled = isFocused;
        if (!isFocused)
        {
            Scroll(Vector2.zero);
            return;
        }
        mark.Caret = places[caret + composed.Length];
        mark.CaretColor = textComponent!.color;
        mark.SelectionColor = selectionColor;
        mark.Selected.Clear();
        if (composed == "")
            mark.Selected.AddRange(places[ShownIndex(edit.Start)..ShownIndex(edit.End)]);
        mark.Composed.Clear();
        mark.Composed.AddRange(places[caret..(caret + composed.Length)]);
        mark.SetVerticesDirty();
        ScrollTo(mark.Caret);
        TextInput.Begin(OnScreen(mark.Caret));
    }

    /// <summary>Scrolls the label so that the caret is visible.</summary>
    void ScrollTo(in Rect caret)
    {
        Rect seen = textComponent!.rectTransform.rect;
        Vector2 way = ScrollOf(textComponent);
        // If the text has several lines, only white space can extend beyond the side.
        var (start, end) = multiLine ? (seen.xMin, caret.xMin) : (places[0].xMin, places[^1].xMax);
        // Layouts make the label exactly as wide as its text. The caret at the end may then be outside.
        bool fits = end - start <= seen.width + 0.01f;
        way.x = fits
            ? 0f
            : Follow(way.x, (caret.xMin, caret.xMin + CaretMark.Width), (seen.xMin, seen.xMax), (start, end + CaretMark.Width));
        way.y = multiLine
            ? Follow(way.y, (caret.yMin, caret.yMax), (seen.yMin, seen.yMax), (places[^1].yMin, places[0].yMax))
            : 0f;
        Scroll(way);
    }

    void Scroll(Vector2 way)
    {
        RectTransform label = textComponent!.rectTransform;
        label.anchoredPosition += way - ScrollOf(textComponent);
        (scrolled, scrolledPosition) = (way, label.anchoredPosition);
    }

    /// <summary>Returns the offset by which a label is scrolled: zero if a layout or a script has moved it since.</summary>
    Vector2 ScrollOf(Label label) => label.rectTransform.anchoredPosition == scrolledPosition ? scrolled : Vector2.zero;

    /// <summary>
    /// Returns the scroll offset in one direction. A text that fits is not scrolled. A longer text is scrolled only as far as the
    /// caret requires, and not beyond its ends.
    /// </summary>
    static float Follow(float way, (float From, float To) caret, (float From, float To) seen, (float From, float To) text)
    {
        float least = seen.To - text.To,
            most = seen.From - text.From;
        if (least >= most)
            return 0f;
        way = Math.Clamp(way, least, most);
        return Math.Clamp(way, seen.From - caret.From, MathF.Max(seen.From - caret.From, seen.To - caret.To));
    }

    Rect OnScreen(in Rect place)
    {
        Transform label = textComponent!.transform;
        Vector3 from = label.TransformPoint(new(place.xMin, place.yMin, 0f)),
            to = label.TransformPoint(new(place.xMax, place.yMax, 0f));
        if (canvas?.worldCamera is { } camera)
            (from, to) = (camera.WorldToScreenPoint(from), camera.WorldToScreenPoint(to));
        return Rect.MinMaxRect(from.x, from.y, to.x, to.y);
    }

    /// <summary>
    /// Converts an index in the text to an index in the displayed text. A password has one dot for each character that the player
    /// sees.
    /// </summary>
    int ShownIndex(int index) =>
        contentType == InputContent.Password ? new StringInfo(stored[..index]).LengthInTextElements : index;

    /// <summary>Converts an index in the displayed text to an index in the text.</summary>
    int TextIndex(int shown)
    {
        shown -= Math.Clamp(shown - ShownIndex(edit.Caret), 0, composed.Length);
        if (contentType != InputContent.Password)
            return shown;
        int index = 0;
        while (shown-- > 0 && index < stored.Length)
            index += StringInfo.GetNextTextElementLength(stored, index);
        return index;
    }

    int PlaceAt(PointerEventData eventData)
    {
        if (
            !textComponent.Exists()
            || !textComponent.rectTransform.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point)
        )
            return edit.Caret;
        FindPlaces();
        return TextIndex(Nearest(point.x, point.y));
    }

    int PlaceInNextLine(int up)
    {
        Rect now = places[ShownIndex(edit.Caret)];
        float y = now.center.y + up * now.height;
        return y > places[0].yMax ? 0
            : y < places[^1].yMin ? stored.Length
            : TextIndex(Nearest(now.x, y));
    }

    int EndOfLine(int step)
    {
        int at = ShownIndex(edit.Caret);
        float line = places[at].y;
        while (at + step >= 0 && at + step < places.Count && places[at + step].y == line)
            at += step;
        return TextIndex(at);
    }

    /// <summary>Returns the index of the nearest character position in the nearest line.</summary>
    int Nearest(float x, float y)
    {
        int best = 0;
        float bestWay = float.PositiveInfinity;
        for (int i = 0; i < places.Count; i++)
        {
            float across = MathF.Max(0f, MathF.Max(places[i].yMin - y, y - places[i].yMax));
            float way = across * 10000f + MathF.Abs(places[i].x - x);
            if (way < bestWay)
                (best, bestWay) = (i, way);
        }
        return best;
    }

    void FindLabel()
    {
        if (textComponent.Exists())
            return;
        textComponent = Array.Find(
            sceneObject.GetComponentsInChildren<Label>(includeInactive: true),
            label => label != placeholder
        );
        textComponent ??= MakeLabel();
    }

    void Prepare(Label label)
    {
        Label moved = prepared ?? label;
        if (moved.Exists())
            moved.rectTransform.anchoredPosition -= ScrollOf(moved);
        scrolled = Vector2.zero;
        if (mark.Exists() && mark.transform.parent != label.transform)
            Destroy(mark.sceneObject);
        prepared = label;
        label.supportRichText = label.truncates = false;
        // Clip a long text to the field.
        if (label.transform.parent is RectTransform around && around.GetComponent<RectMask>() is null)
            around.sceneObject.AddComponent<RectMask>();
    }

    Label MakeLabel()
    {
        Label label = new SceneObject("Text").AddComponent<Label>();
        RectTransform place = label.rectTransform;
        place.SetParent(transform, worldPositionStays: false);
        (place.anchorMin, place.anchorMax) = (Vector2.zero, Vector2.one);
        (place.sizeDelta, place.anchoredPosition) = (new(-2f * Margin, -Margin), Vector2.zero);
        label.color = Color.black;
        label.alignment = multiLine ? Alignment.UpperLeft : Alignment.MiddleLeft;
        return label;
    }
}
