using System.Globalization;
using Engine.Events;

namespace Engine.UI;

// Displays the text with the composition of the input method, the caret and the selection.
public sealed partial class InputField
{
    const string PasswordCharacter = "•";

    /// <summary>
    /// The free space in units to the left and right of a label that the field creates. The space above and below is half as
    /// large.
    /// </summary>
    const float LabelMargin = 8f;

    /// <summary>The time in seconds for which the caret is visible, and then invisible.</summary>
    const double BlinkInterval = 0.5;

    static readonly TextGenerator generator = new();

    /// <summary>The positions of the displayed characters. See <see cref="TextGenerator.GetCharacterAreas"/>.</summary>
    readonly List<Rect> characterAreas = [];

    /// <summary>The caret. It is stored, so that a copy of the field uses the copied caret.</summary>
    [Stored("mark")]
    CaretGraphic? caretGraphic;
    Label? preparedLabel;
    string composition = "";
    double lastCaretReset;
    TextSettings lastSettings;

    TextSettings CurrentSettings => textComponent!.GetGenerationSettings(textComponent.rectTransform.rect.size);

    /// <summary>
    /// The offset by which the field has scrolled its label. Copies of the field keep it, because their labels are scrolled,
    /// too.
    /// </summary>
    [Stored("scrolled")]
    Vector2 labelOffset;

    /// <summary>The position that the field has given the scrolled label.</summary>
    [Stored("scrolledPosition")]
    Vector2 scrolledLabelPosition;

    /// <summary>Updates the composed text and the blinking of the caret.</summary>
    void UpdateComposition(string composition)
    {
        if (composition != this.composition)
        {
            this.composition = composition;
            if (this.composition != "" && editor.Start != editor.End && !readOnly)
                ApplyEdit(() => editor.Insert(""));
            else
                UpdateDisplay();
        }
        if (caretGraphic.Exists())
            caretGraphic.IsCaretVisible = (Time.unscaledTime - lastCaretReset) % (2 * BlinkInterval) < BlinkInterval;
    }

    /// <summary>Updates caret and scrolling if a layout or a script has changed the label. Runs after the layouts.</summary>
    void UpdateIfLabelChanged()
    {
        if (
            textComponent.Exists()
            && (CurrentSettings != lastSettings || textComponent.rectTransform.anchoredPosition != scrolledLabelPosition)
        )
            UpdateDisplay();
    }

    void UpdateDisplay()
    {
        // A script may have destroyed the label while the player is writing.
        if (isFocused)
            EnsureLabel();
        if (!textComponent.Exists())
            return;
        if (preparedLabel != textComponent)
            PrepareLabel(textComponent);
        textComponent.wraps = multiLine;
        if (!isFocused)
            composition = "";
        int caret = GetDisplayedIndex(editor.Caret);
        string displayedText =
            contentType == InputContent.Password
                ? string.Concat(Enumerable.Repeat(PasswordCharacter, GetDisplayedIndex(storedText.Length)))
                : storedText;
        displayedText = displayedText.Insert(caret, composition);
        textComponent.text = displayedText;
        if (placeholder.Exists())
            placeholder.enabled = displayedText == "";
        lastCaretReset = Time.unscaledTime;
        if (!isActiveAndEnabled)
            return;
        UpdateCharacterAreas();
        lastSettings = CurrentSettings;
        UpdateCaret(caret);
    }

    void UpdateCharacterAreas() => generator.GetCharacterAreas(textComponent!.text, CurrentSettings, characterAreas);

    void UpdateCaret(int caret)
    {
        if (caretGraphic is null && !isFocused)
            return;
        if (!caretGraphic.Exists())
            caretGraphic = CaretGraphic.Create(textComponent!);
        caretGraphic.enabled = isFocused;
        if (!isFocused)
        {
            SetScrollOffset(Vector2.zero);
            return;
        }
        caretGraphic.CaretArea = characterAreas[caret + composition.Length];
        caretGraphic.CaretColor = textComponent!.color;
        caretGraphic.SelectionColor = selectionColor;
        caretGraphic.SelectionAreas.Clear();
        if (composition == "")
            caretGraphic.SelectionAreas.AddRange(characterAreas[GetDisplayedIndex(editor.Start)..GetDisplayedIndex(editor.End)]);
        caretGraphic.CompositionAreas.Clear();
        caretGraphic.CompositionAreas.AddRange(characterAreas[caret..(caret + composition.Length)]);
        caretGraphic.SetVerticesDirty();
        ScrollToCaret(caretGraphic.CaretArea);
        TextInput.Begin(ToScreenRect(caretGraphic.CaretArea));
    }

    /// <summary>Scrolls the label so that the caret is visible.</summary>
    void ScrollToCaret(in Rect caret)
    {
        Rect visibleRect = textComponent!.rectTransform.rect;
        Vector2 scrollOffset = GetScrollOffset(textComponent);
        // If the text has several lines, only white space can extend beyond the side.
        var (start, end) = multiLine ? (visibleRect.xMin, caret.xMin) : (characterAreas[0].xMin, characterAreas[^1].xMax);
        // Layouts make the label exactly as wide as its text. The caret at the end may then be outside.
        bool isFullyVisible = end - start <= visibleRect.width + 0.01f;
        scrollOffset.x = isFullyVisible
            ? 0f
            : GetOffsetForCaret(
                scrollOffset.x,
                (caret.xMin, caret.xMin + CaretGraphic.Width),
                (visibleRect.xMin, visibleRect.xMax),
                (start, end + CaretGraphic.Width)
            );
        scrollOffset.y = multiLine
            ? GetOffsetForCaret(
                scrollOffset.y,
                (caret.yMin, caret.yMax),
                (visibleRect.yMin, visibleRect.yMax),
                (characterAreas[^1].yMin, characterAreas[0].yMax)
            )
            : 0f;
        SetScrollOffset(scrollOffset);
    }

    void SetScrollOffset(Vector2 scrollOffset)
    {
        RectTransform label = textComponent!.rectTransform;
        label.anchoredPosition += scrollOffset - GetScrollOffset(textComponent);
        (labelOffset, scrolledLabelPosition) = (scrollOffset, label.anchoredPosition);
    }

    /// <summary>Returns the offset by which a label is scrolled: zero if a layout or a script has moved it since.</summary>
    Vector2 GetScrollOffset(Label label) =>
        label.rectTransform.anchoredPosition == scrolledLabelPosition ? labelOffset : Vector2.zero;

    /// <summary>
    /// Returns the scroll offset in one direction. A text that fits is not scrolled. A longer text is scrolled only as far as the
    /// caret requires, and not beyond its ends.
    /// </summary>
    static float GetOffsetForCaret(
        float scrollOffset,
        (float From, float To) caret,
        (float From, float To) visible,
        (float From, float To) text
    )
    {
        float minOffset = visible.To - text.To,
            maxOffset = visible.From - text.From;
        if (minOffset >= maxOffset)
            return 0f;
        scrollOffset = Math.Clamp(scrollOffset, minOffset, maxOffset);
        return Math.Clamp(scrollOffset, visible.From - caret.From, MathF.Max(visible.From - caret.From, visible.To - caret.To));
    }

    Rect ToScreenRect(in Rect area)
    {
        Transform label = textComponent!.transform;
        Vector3 minCorner = label.TransformPoint(new(area.xMin, area.yMin, 0f)),
            maxCorner = label.TransformPoint(new(area.xMax, area.yMax, 0f));
        if (canvas?.worldCamera is { } camera)
            (minCorner, maxCorner) = (camera.WorldToScreenPoint(minCorner), camera.WorldToScreenPoint(maxCorner));
        return Rect.MinMaxRect(minCorner.x, minCorner.y, maxCorner.x, maxCorner.y);
    }

    /// <summary>
    /// Converts an index in the text to an index in the displayed text. A password has one dot for each character that the player
    /// sees.
    /// </summary>
    int GetDisplayedIndex(int index) =>
        contentType == InputContent.Password ? new StringInfo(storedText[..index]).LengthInTextElements : index;

    int GetTextIndex(int displayedIndex)
    {
        displayedIndex -= Math.Clamp(displayedIndex - GetDisplayedIndex(editor.Caret), 0, composition.Length);
        if (contentType != InputContent.Password)
            return displayedIndex;
        int index = 0;
        while (displayedIndex-- > 0 && index < storedText.Length)
            index += StringInfo.GetNextTextElementLength(storedText, index);
        return index;
    }

    int GetIndexAt(PointerEventData eventData)
    {
        if (
            !textComponent.Exists()
            || !textComponent.rectTransform.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point)
        )
            return editor.Caret;
        UpdateCharacterAreas();
        return GetTextIndex(FindNearestIndex(point.x, point.y));
    }

    int GetIndexInNextLine(int direction)
    {
        Rect caretArea = characterAreas[GetDisplayedIndex(editor.Caret)];
        float y = caretArea.center.y + direction * caretArea.height;
        return y > characterAreas[0].yMax ? 0
            : y < characterAreas[^1].yMin ? storedText.Length
            : GetTextIndex(FindNearestIndex(caretArea.x, y));
    }

    int GetLineEnd(int step)
    {
        int index = GetDisplayedIndex(editor.Caret);
        float lineBottom = characterAreas[index].y;
        while (index + step >= 0 && index + step < characterAreas.Count && characterAreas[index + step].y == lineBottom)
            index += step;
        return GetTextIndex(index);
    }

    /// <summary>Returns the index of the nearest character position in the nearest line.</summary>
    int FindNearestIndex(float x, float y)
    {
        int best = 0;
        float bestDistance = float.PositiveInfinity;
        for (int i = 0; i < characterAreas.Count; i++)
        {
            float verticalDistance = MathF.Max(0f, MathF.Max(characterAreas[i].yMin - y, y - characterAreas[i].yMax));
            float distance = verticalDistance * 10000f + MathF.Abs(characterAreas[i].x - x);
            if (distance < bestDistance)
                (best, bestDistance) = (i, distance);
        }
        return best;
    }

    void EnsureLabel()
    {
        if (textComponent.Exists())
            return;
        textComponent = Array.Find(
            sceneObject.GetComponentsInChildren<Label>(includeInactive: true),
            label => label != placeholder
        );
        textComponent ??= CreateLabel();
    }

    void PrepareLabel(Label label)
    {
        Label previousLabel = preparedLabel ?? label;
        if (previousLabel.Exists())
            previousLabel.rectTransform.anchoredPosition -= GetScrollOffset(previousLabel);
        labelOffset = Vector2.zero;
        if (caretGraphic.Exists() && caretGraphic.transform.parent != label.transform)
            Destroy(caretGraphic.sceneObject);
        preparedLabel = label;
        label.supportRichText = label.truncates = false;
        // Clip a long text to the field.
        if (label.transform.parent is RectTransform container && container.GetComponent<RectMask>() is null)
            container.sceneObject.AddComponent<RectMask>();
    }

    Label CreateLabel()
    {
        Label label = new SceneObject("Text").AddComponent<Label>();
        RectTransform labelTransform = label.rectTransform;
        labelTransform.SetParent(transform, worldPositionStays: false);
        (labelTransform.anchorMin, labelTransform.anchorMax) = (Vector2.zero, Vector2.one);
        (labelTransform.sizeDelta, labelTransform.anchoredPosition) = (new(-2f * LabelMargin, -LabelMargin), Vector2.zero);
        label.color = Color.black;
        label.alignment = multiLine ? Alignment.UpperLeft : Alignment.MiddleLeft;
        return label;
    }
}
