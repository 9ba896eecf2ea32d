namespace Engine.UI;

/// <summary>A dropdown whose options scripts put together first.</summary>
[ScriptApi]
public sealed class UIDropdown : Dropdown
{
    readonly List<DropdownOption> lst = [];

    public void Add(string option) => lst.Add(new(option));

    public void Add(Sprite? option) => lst.Add(new("", option));

    public void Add(string text, Sprite? sprite) => lst.Add(new(text, sprite));

    /// <summary>Adds all that were put together, each time anew.</summary>
    public void RefreshOptions() => AddOptions(lst);

    public string[] GetOptionsText() => [.. options.Select(option => option.text)];

    public override void ClearOptions()
    {
        base.ClearOptions();
        lst.Clear();
    }
}
