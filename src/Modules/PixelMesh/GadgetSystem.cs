using Engine;
using Modules.PixelMesh.Data;

namespace Modules.PixelMesh;

/// <summary>The obstacles of a mesh by ID. They block cells of its ground.</summary>
sealed class GadgetSystem(PixelMeshData data)
{
    readonly Dictionary<long, Gadget> gadgets = [];

    /// <summary>Adds an obstacle. Returns false if the ID is taken or the type is unknown.</summary>
    public bool AddGadget(GadgetConfig config)
    {
        if (Gadget.Create(config) is not { } gadget || !gadgets.TryAdd(config.Id, gadget))
            return false;
        data.Add(gadget);
        return true;
    }

    public void DeleteGadget(long id)
    {
        if (gadgets.Remove(id, out Gadget? gadget))
            data.Remove(gadget);
    }

    public void SetGadgetPositionAndDirection(long id, Vector3 position, Vector3 direction)
    {
        if (!gadgets.TryGetValue(id, out Gadget? gadget))
            return;
        data.Remove(gadget);
        (gadget.Position, gadget.Direction) = (position, direction);
        data.Add(gadget);
    }
}
