using System.Globalization;
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>Lets the buttons of a test scene do to a list what scripts do, with the number in the field "InputNumber".</summary>
public abstract class BaseScrollListDemo : Component
{
    const int Highest = 9999;

    /// <summary>The entries that the list begins with.</summary>
    public int itemCount = 10;

    [NotStored]
    public IScrollList list = null!;

    [NotStored]
    public SceneObject? scrollView;

    /// <summary>The number in the field, or 0 if that is none.</summary>
    public int InputNumber => int.TryParse(Written, CultureInfo.InvariantCulture, out int number) ? number : 0;

    static string Written => SceneObject.Find("InputNumber")?.GetComponent<InputField>()?.text ?? "";

    static int AnyNumber => Engine.Random.Range(1, Highest + 1);

    public override void OnCreate() => scrollView = SceneObject.FindComponent(typeof(ScrollView))?.sceneObject;

    public override void Start() => InitItems();

    public abstract void InitItems();

    /// <summary>The number in the field, 0 if that is empty.</summary>
    public int GetInputValue() => Written is { Length: > 0 } text ? int.Parse(text, CultureInfo.InvariantCulture) : 0;

    public void AddRange() => list.AddRange(Enumerable.Range(0, Math.Max(InputNumber, 0)).Select(_ => AnyNumber).ToArray());

    public void Clear() => list.Clear();

    public void Insert() => list.Insert(GetInputValue(), AnyNumber);

    public void Remove() => list.Remove(GetInputValue());

    public void RemoveAt() => list.RemoveAt(GetInputValue());

    public void ScrollToItem() => list.ScrollToItem(GetInputValue());

    public void ScrollToPosition() => list.ScrollToPosition(new(0f, list.ContentHeight));

    public void OnListRefresh() { }

    public void OnRebuildContent() { }
}
