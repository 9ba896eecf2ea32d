using Engine;

/// <summary>An entry of a <see cref="VerticalTreeScrollList"/> with its child entries.</summary>
[ScriptApi]
public sealed class ItemEntity
{
    readonly VerticalTreeScrollList list;
    float height;

    internal ItemEntity(VerticalTreeScrollList list, int[] path, float height)
    {
        (this.list, IndexArr, this.height) = (list, path, height);
    }

    /// <summary>
    /// The position among the visible rows when the row of the entry was last filled. Set it to -1 to have the row filled
    /// again.
    /// </summary>
    public int Index;

    /// <summary>Not used by the list. Scripts can store a value here.</summary>
    public int Level;

    /// <inheritdoc cref="Level"/>
    public object? UserData;

    /// <summary>Gets the path of the entry: an index for each level, starting at the root.</summary>
    public int[] IndexArr { get; }

    public ItemEntity[]? EntityArr
    {
        get;
        set => SetProperty(ref field, value);
    }

    public float ItemHeight
    {
        get => height;
        set
        {
            if (height == value)
                return;
            list.UpdateHeight(this, value - height);
            height = value;
        }
    }

    /// <summary>Gets or sets whether the child entries are displayed below the entry.</summary>
    public bool IsUnfold
    {
        get;
        set => SetProperty(ref field, value);
    }

    /// <summary>Gets or sets whether the entry is part of the list. A hidden entry and its child entries take no space.</summary>
    public bool IsShow
    {
        get;
        set => SetProperty(ref field, value);
    } = true;

    /// <summary>Gets or sets the index of the entry among all entries that take space.</summary>
    internal int Order { get; set; } = -1;

    /// <summary>Gets or sets the row that last displayed the entry.</summary>
    internal VerticalTreeScrollList.RectEntity? Row { get; set; }

    public int[] GetIndexArr() => IndexArr;

    public ItemEntity[]? GetEntityArr() => EntityArr;

    /// <summary>Sets the number of child entries. They are replaced by new ones unless the number stays the same.</summary>
    public void SetNodeArr(int len)
    {
        Limits.ListEntries.Check(Math.Max(len, 0));
        if (len != (EntityArr?.Length ?? 0))
            EntityArr =
                len <= 0 ? null : [.. Enumerable.Range(0, len).Select(i => new ItemEntity(list, [.. IndexArr, i], height))];
    }

    void SetProperty<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        list.MarkTreeDirty();
    }
}
