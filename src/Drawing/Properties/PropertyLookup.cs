namespace Engine.Rendering;

/// <summary>The order in which values count: the first sheet that says something, the second, the globals.</summary>
static class PropertyLookup
{
    public static bool Number(
        int property,
        PropertySheet? first,
        PropertySheet? second,
        out ValueKind kind,
        out ReadOnlySpan<uint> value
    ) =>
        (first is not null && first.TryGet(property, out kind, out value))
        || (second is not null && second.TryGet(property, out kind, out value))
        || Globals.Values.TryGet(property, out kind, out value);

    /// <summary>Null when nobody has it, or when the one that counts was destroyed.</summary>
    public static T? Resource<T>(int property, PropertySheet? first, PropertySheet? second, out int mip)
        where T : Object =>
        (first is not null && first.TryGet(property, out T? resource, out mip))
        || (second is not null && second.TryGet(property, out resource, out mip))
        || Globals.Values.TryGet(property, out resource, out mip)
            ? resource
            : null;

    /// <summary>Neither sheet has a word on it, so that all who ask get the same.</summary>
    public static bool IsShared(int property, PropertySheet? first, PropertySheet? second) =>
        first?.TryGet<Texture>(property, out _, out _) is not true && second?.TryGet<Texture>(property, out _, out _) is not true;
}
