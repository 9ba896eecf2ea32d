using System.Runtime.CompilerServices;
using Ambrix;

namespace ScriptHost;

/// <summary>
/// The C# objects that scripts use. Each has a small ID, which is stored in its proxy. The ID is valid as long as the proxy
/// exists and is then reused, so the size of the table is limited by the maximum number of simultaneous objects.
/// </summary>
public sealed class ObjectPool
{
    struct ObjNode
    {
        public object? obj;

        /// <summary>The address of the object's proxy. This is not a counted reference.</summary>
        public nint pyObj;

        /// <summary>The index of the next free entry, if this entry is free. The last free entry has 0.</summary>
        public int next;
    }

    // Entry 0 contains no object, but starts the list of free entries.
    ObjNode[] nodeList = new ObjNode[1024];
    int usedCount = 1;

    /// <summary>Gets the number of objects that scripts use.</summary>
    public int Count { get; private set; }

    /// <summary>Gets the object with the given ID, or null if the ID is not in use.</summary>
    public object? this[int id]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            ObjNode[] nodes = nodeList;
            return (uint)id < (uint)nodes.Length ? nodes[id].obj : null;
        }
    }

    /// <summary>Returns the address of the object's proxy, or 0 if there is none.</summary>
    public nint TryGetPyObj(int id) => (uint)id < (uint)usedCount ? nodeList[id].pyObj : 0;

    public int Add(object obj, nint pyObj)
    {
        int id = nodeList[0].next;
        if (id != 0)
            nodeList[0].next = nodeList[id].next;
        else
        {
            id = usedCount++;
            if (id == nodeList.Length)
                Array.Resize(ref nodeList, id * 2);
        }
        nodeList[id] = new() { obj = obj, pyObj = pyObj };
        Count++;
        return id;
    }

    /// <summary>Removes an object and returns it. Returns null if the ID is not in use.</summary>
    public object? Remove(int id)
    {
        if (this[id] is not { } obj)
            return null;
        nodeList[id] = new() { next = nodeList[0].next };
        nodeList[0].next = id;
        Count--;
        return obj;
    }

    /// <summary>Removes all objects. Call this when the interpreter with the proxies has stopped.</summary>
    public void Clear()
    {
        Array.Clear(nodeList, 0, usedCount);
        usedCount = 1;
        Count = 0;
    }

    /// <summary>Logs the number of objects of each type that scripts use.</summary>
    public void DebugInfo()
    {
        var types = nodeList.Take(usedCount).Where(node => node.obj is not null).CountBy(node => node.obj!.GetType());
        foreach (var (type, count) in types)
            XLog.Info($"[VAzaviz] ObjectPool Debug Info: type({type}), count({count})");
    }
}
