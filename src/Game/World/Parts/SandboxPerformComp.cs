using Engine;

namespace VoskEngine;

/// <summary>Places its object on the terrain directly below or above it when the component starts.</summary>
public sealed class SandboxPerformComp : Component
{
    const float RayHeight = 4000f;
    const float RayLength = 10_000f;

    public override void Start()
    {
        Vector3 position = transform.position;
        if (
            Physics.Raycast(
                new(new(position.x, RayHeight, position.z), Vector3.down),
                out RaycastHit hit,
                RayLength,
                LayerMask.GetMask("Terrain")
            )
        )
            transform.position = hit.point;
    }
}
