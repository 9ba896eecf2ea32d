using System.Collections;

namespace Modules.Chrono;

/// <summary>
/// An item that can be added to a <see cref="TimerQueue{T}"/>. It stores its index, so that the queue finds it without a
/// search.
/// </summary>
public interface ITimerQueueItem
{
    /// <summary>
    /// Gets or sets the index in the queue, or -1 if the item is in no queue. Only the queue may set the value.
    /// </summary>
    int QueueIndex { get; set; }
}

/// <summary>
/// A priority queue of items by the time at which they are due. Items with the same time keep the order in which they were added.
/// Adding, moving and removing an item takes O(log n). An item can only be in one queue; its index must initially be -1.
/// </summary>
public sealed class TimerQueue<T> : IEnumerable<T>
    where T : class, ITimerQueueItem
{
    struct Entry
    {
        public long DueTime;
        public long Order;
        public T Item;

        public readonly bool IsBefore(in Entry other) =>
            DueTime < other.DueTime || (DueTime == other.DueTime && Order < other.Order);
    }

    Entry[] heap = new Entry[16];
    long nextOrder;

    public int Count { get; private set; }

    /// <summary>Gets the time at which the first item is due, or <see cref="long.MaxValue"/> if the queue is empty.</summary>
    public long NextDueTime => Count == 0 ? long.MaxValue : heap[0].DueTime;

    /// <summary>Returns the items in no particular order.</summary>
    public IEnumerator<T> GetEnumerator() => heap.Take(Count).Select(entry => entry.Item).GetEnumerator();

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    /// <summary>Adds an item, or moves it if it is already in the queue.</summary>
    public void Set(T item, long dueTime)
    {
        Remove(item);
        if (Count == heap.Length)
            Array.Resize(ref heap, 2 * Count);
        SiftUp(
            Count++,
            new()
            {
                DueTime = dueTime,
                Order = nextOrder++,
                Item = item,
            }
        );
    }

    /// <summary>Removes and returns the first item if it is due, otherwise returns null.</summary>
    public T? TakeDue(long now)
    {
        if (NextDueTime > now || Count == 0)
            return null;
        T item = heap[0].Item;
        Remove(item);
        return item;
    }

    public void Remove(T item)
    {
        int index = item.QueueIndex;
        if (index < 0)
            return;
        item.QueueIndex = -1;
        Entry lastEntry = heap[--Count];
        heap[Count] = default;
        if (index == Count)
            return;
        if (index > 0 && lastEntry.IsBefore(heap[(index - 1) / 2]))
            SiftUp(index, lastEntry);
        else
            SiftDown(index, lastEntry);
    }

    void SiftUp(int index, in Entry entry)
    {
        while (index > 0)
        {
            int parent = (index - 1) / 2;
            if (!entry.IsBefore(heap[parent]))
                break;
            SetEntry(index, heap[parent]);
            index = parent;
        }
        SetEntry(index, entry);
    }

    void SiftDown(int index, in Entry entry)
    {
        while (2 * index + 1 < Count)
        {
            int child = 2 * index + 1;
            if (child + 1 < Count && heap[child + 1].IsBefore(heap[child]))
                child++;
            if (!heap[child].IsBefore(entry))
                break;
            SetEntry(index, heap[child]);
            index = child;
        }
        SetEntry(index, entry);
    }

    void SetEntry(int index, in Entry entry)
    {
        heap[index] = entry;
        entry.Item.QueueIndex = index;
    }
}
