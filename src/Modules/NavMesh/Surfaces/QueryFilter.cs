namespace Modules.NavMesh.Surfaces;

/// <summary>Selects the types of ground that a query may use.</summary>
readonly record struct QueryFilter(ushort IncludeFlags, ushort ExcludeFlags)
{
    public static readonly QueryFilter Any = new(ushort.MaxValue, 0);

    public bool Passes(Polygon polygon) => (polygon.Flags & IncludeFlags) != 0 && (polygon.Flags & ExcludeFlags) == 0;
}
