using Engine;

/// <summary>An entry of a <see cref="VerticalTreeScrollList"/>, with those that belong to it.</summary>
[ScriptApi]
public sealed class ItemEntity
{
    readonly VerticalTreeScrollList list;
    float height;

    internal ItemEntity(VerticalTreeScrollList list, int[] path, float height)
    {
        (this.list, IndexArr, this.height) = (list, path, height);
    }

    /// <summary>Its place among the rows when it was last shown; with -1 scripts are asked to fill its row again.</summary>
    public int Index;

    /// <summary>Free for scripts.</summary>
    public int Level;

    /// <inheritdoc cref="Level"/>
    public object? UserData;

    /// <summary>The place of the entry: a number for each level from the root.</summary>
    public int[] IndexArr { get; }

    public ItemEntity[]? EntityArr
    {
        get;
        set => Set(ref field, value);
    }

    public float ItemHeight
    {
        get => height;
        set
        {
            if (height == value)
                return;
            list.NoteHeight(this, value - height);
            height = value;
        }
    }

    /// <summary>Its entries are shown below it.</summary>
    public bool IsUnfold
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Off, it takes no room in the list, and neither does what belongs to it.</summary>
    public bool IsShow
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>Its place among the entries that take room.</summary>
    internal int Order { get; set; } = -1;

    /// <summary>The row that last showed it.</summary>
    internal VerticalTreeScrollList.RectEntity? Row { get; set; }

    public int[] GetIndexArr() => IndexArr;

    public ItemEntity[]? GetEntityArr() => EntityArr;

    /// <summary>Gives the entry so many others. They are new ones unless it has just as many.</summary>
    public void SetNodeArr(int len)
    {
        Limits.ListEntries.Check(Math.Max(len, 0));
        if (len != (EntityArr?.Length ?? 0))
            EntityArr =
                len <= 0 ? null : [.. Enumerable.Range(0, len).Select(i => new ItemEntity(list, [.. IndexArr, i], height))];
    }

    void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        list.NoteTree();
    }
}
