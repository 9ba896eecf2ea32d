using Engine;

namespace VoskEngine;

/// <summary>Places a decoration on the terrain below or above it.</summary>
public sealed class SandboxPerformComp : Component
{
    const float Top = 4000f;
    const float Reach = 10_000f;

    public override void Start()
    {
        Vector3 place = transform.position;
        if (
            Physics.Raycast(
                new(new(place.x, Top, place.z), Vector3.down),
                out RaycastHit hit,
                Reach,
                LayerMask.GetMask("Terrain")
            )
        )
            transform.position = hit.point;
    }
}
