namespace Engine.Rendering;

/// <summary>Looks up property values in order of precedence: the first sheet, the second sheet, the global values.</summary>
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

    /// <summary>Finds a texture or buffer. Returns null if it is not set or was destroyed.</summary>
    public static T? Resource<T>(int property, PropertySheet? first, PropertySheet? second, out int mip)
        where T : Object =>
        (first is not null && first.TryGet(property, out T? resource, out mip))
        || (second is not null && second.TryGet(property, out resource, out mip))
        || Globals.Values.TryGet(property, out resource, out mip)
            ? resource
            : null;

    /// <summary>Returns whether neither sheet contains the texture, so that all draws use the global one.</summary>
    public static bool IsShared(int property, PropertySheet? first, PropertySheet? second) =>
        first?.TryGet<Texture>(property, out _, out _) is not true && second?.TryGet<Texture>(property, out _, out _) is not true;
}
