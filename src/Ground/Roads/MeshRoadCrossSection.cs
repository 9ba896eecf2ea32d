using Engine;

namespace NimbraRenderer;

/// <summary>The left and right edge of a road at a point of its center line.</summary>
public readonly struct MeshRoadCrossSection
{
    public MeshRoadCrossSection(Vector3 center, Vector3 direction, MeshRoadData parent)
    {
        // The cross section is horizontal, even if the object is tilted.
        Vector3 sideDirection = Vector3.Cross(direction, parent.transform.InverseTransformDirection(Vector3.up)).normalized;
        Vector3 heightOffset = Vector3.Cross(sideDirection, direction).normalized * (parent.thickness / 2f);
        topLeft = center + sideDirection * (parent.width / 2f) + heightOffset;
        topRight = center - sideDirection * (parent.width / 2f) + heightOffset;
    }

    public Vector3 topLeft { get; }
    public Vector3 topRight { get; }
}
