namespace Engine.UI;

/// <summary>
/// A dropdown list. Scripts collect its options with <c>Add</c> and display them with <see cref="RefreshOptions"/>.
/// </summary>
[ScriptApi]
public sealed class UIDropdown : Dropdown
{
    readonly List<DropdownOption> collectedOptions = [];

    public void Add(string option) => collectedOptions.Add(new(option));

    public void Add(Sprite? option) => collectedOptions.Add(new("", option));

    public void Add(string text, Sprite? sprite) => collectedOptions.Add(new(text, sprite));

    /// <summary>Adds all collected options to the displayed options. A second call adds them again.</summary>
    public void RefreshOptions() => AddOptions(collectedOptions);

    public string[] GetOptionsText() => [.. options.Select(option => option.text)];

    public override void ClearOptions()
    {
        base.ClearOptions();
        collectedOptions.Clear();
    }
}
