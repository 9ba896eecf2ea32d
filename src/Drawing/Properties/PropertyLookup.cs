namespace Engine.Rendering;

/// <summary>Looks up property values in order of precedence: the first sheet, the second sheet, the global values.</summary>
static class PropertyLookup
{
    public static bool TryGetNumber(
        int property,
        PropertySheet? firstSheet,
        PropertySheet? secondSheet,
        out ValueKind kind,
        out ReadOnlySpan<uint> value
    ) =>
        (firstSheet is not null && firstSheet.TryGet(property, out kind, out value))
        || (secondSheet is not null && secondSheet.TryGet(property, out kind, out value))
        || Globals.Values.TryGet(property, out kind, out value);

    /// <summary>Finds a texture or buffer. Returns null if it is not set or was destroyed.</summary>
    public static T? GetResource<T>(int property, PropertySheet? firstSheet, PropertySheet? secondSheet, out int mip)
        where T : Object =>
        (firstSheet is not null && firstSheet.TryGet(property, out T? resource, out mip))
        || (secondSheet is not null && secondSheet.TryGet(property, out resource, out mip))
        || Globals.Values.TryGet(property, out resource, out mip)
            ? resource
            : null;

    /// <summary>Returns whether neither sheet contains the texture, so that all draws use the global one.</summary>
    public static bool IsGlobal(int property, PropertySheet? firstSheet, PropertySheet? secondSheet) =>
        firstSheet?.TryGet<Texture>(property, out _, out _) is not true
        && secondSheet?.TryGet<Texture>(property, out _, out _) is not true;
}
