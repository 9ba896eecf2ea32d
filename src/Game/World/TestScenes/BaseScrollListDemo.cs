using System.Globalization;
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>
/// The base class for test scenes of scroll lists. Its methods are called by buttons, and use the number in the field
/// "InputNumber".
/// </summary>
public abstract class BaseScrollListDemo : Component
{
    const int MaxNumber = 9999;

    /// <summary>The initial number of items.</summary>
    public int itemCount = 10;

    [NotStored]
    public IScrollList list = null!;

    [NotStored]
    public SceneObject? scrollView;

    /// <summary>Gets the number in the input field, or 0 if it is invalid.</summary>
    public int InputNumber => int.TryParse(InputText, CultureInfo.InvariantCulture, out int number) ? number : 0;

    static string InputText => SceneObject.Find("InputNumber")?.GetComponent<InputField>()?.text ?? "";

    static int RandomNumber => Engine.Random.Range(1, MaxNumber + 1);

    public override void OnCreate() => scrollView = SceneObject.FindComponent(typeof(ScrollView))?.sceneObject;

    public override void Start() => InitItems();

    public abstract void InitItems();

    /// <summary>Returns the number in the input field, or 0 if it is empty. Throws an exception if it is not a number.</summary>
    public int GetInputValue() => InputText is { Length: > 0 } text ? int.Parse(text, CultureInfo.InvariantCulture) : 0;

    public void AddRange() => list.AddRange(Enumerable.Range(0, Math.Max(InputNumber, 0)).Select(_ => RandomNumber).ToArray());

    public void Clear() => list.Clear();

    public void Insert() => list.Insert(GetInputValue(), RandomNumber);

    public void Remove() => list.Remove(GetInputValue());

    public void RemoveAt() => list.RemoveAt(GetInputValue());

    public void ScrollToItem() => list.ScrollToItem(GetInputValue());

    public void ScrollToPosition() => list.ScrollToPosition(new(0f, list.ContentHeight));

    public void OnListRefresh() { }

    public void OnRebuildContent() { }
}
