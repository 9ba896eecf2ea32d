using Engine;
using Modules.PixelMesh.Data;

namespace Modules.PixelMesh;

/// <summary>The gadgets of a mesh by id, each stamped into its ground.</summary>
sealed class GadgetSystem(PixelMeshData data)
{
    readonly Dictionary<long, Gadget> gadgets = [];

    /// <summary>False when the id is taken or the type unknown.</summary>
    public bool AddGadget(GadgetConfig config)
    {
        if (Gadget.Make(config) is not { } gadget || !gadgets.TryAdd(config.Id, gadget))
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
