using Engine;

namespace NimbraRenderer;

/// <summary>The left and right edge of a road at a point of its center line.</summary>
public readonly struct MeshRoadCrossSection
{
    public MeshRoadCrossSection(Vector3 centre, Vector3 direction, MeshRoadData parent)
    {
        // The cross section is horizontal, even if the object is tilted.
        Vector3 aside = Vector3.Cross(direction, parent.transform.InverseTransformDirection(Vector3.up)).normalized;
        Vector3 lift = Vector3.Cross(aside, direction).normalized * (parent.thickness / 2f);
        topLeft = centre + aside * (parent.width / 2f) + lift;
        topRight = centre - aside * (parent.width / 2f) + lift;
    }

    public Vector3 topLeft { get; }
    public Vector3 topRight { get; }
}
