using System.Runtime.CompilerServices;
using Ambrix;

namespace ScriptHost;

/// <summary>
/// The objects that scripts hold, by the small numbers that their proxies store. A number is valid from the making of the
/// proxy to its end and then goes to the next object, so the table is only ever as long as the most objects at a time.
/// </summary>
public sealed class ObjectPool
{
    struct ObjNode
    {
        public object? obj;

        /// <summary>The object's proxy, without a reference of its own.</summary>
        public nint pyObj;

        /// <summary>In a free place the next free one, 0 in the last.</summary>
        public int next;
    }

    // Place 0 belongs to no object: it leads to the free ones.
    ObjNode[] nodeList = new ObjNode[1024];
    int used = 1;

    /// <summary>How many objects scripts hold.</summary>
    public int Count { get; private set; }

    /// <summary>The object, or null for a number that is not in use.</summary>
    public object? this[int id]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            ObjNode[] nodes = nodeList;
            return (uint)id < (uint)nodes.Length ? nodes[id].obj : null;
        }
    }

    /// <summary>The object's proxy, or 0.</summary>
    public nint TryGetPyObj(int id) => (uint)id < (uint)used ? nodeList[id].pyObj : 0;

    public int Add(object obj, nint pyObj)
    {
        int id = nodeList[0].next;
        if (id != 0)
            nodeList[0].next = nodeList[id].next;
        else
        {
            id = used++;
            if (id == nodeList.Length)
                Array.Resize(ref nodeList, id * 2);
        }
        nodeList[id] = new() { obj = obj, pyObj = pyObj };
        Count++;
        return id;
    }

    /// <summary>Frees a number and returns its object; null for one that is not in use.</summary>
    public object? Remove(int id)
    {
        if (this[id] is not { } obj)
            return null;
        nodeList[id] = new() { next = nodeList[0].next };
        nodeList[0].next = id;
        Count--;
        return obj;
    }

    /// <summary>Forgets everything: the interpreter that held the proxies is gone.</summary>
    public void Clear()
    {
        Array.Clear(nodeList, 0, used);
        used = 1;
        Count = 0;
    }

    /// <summary>Tells the log how many objects of each type scripts hold.</summary>
    public void DebugInfo()
    {
        var types = nodeList.Take(used).Where(node => node.obj is not null).CountBy(node => node.obj!.GetType());
        foreach (var (type, count) in types)
            XLog.Info($"[VAzaviz] ObjectPool Debug Info: type({type}), count({count})");
    }
}
