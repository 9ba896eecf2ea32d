using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Logging;

/// <summary>
/// A block of native memory with queued records. Native memory keeps bursts of records away from the garbage collector. A queue
/// is a linked list of chunks, so it grows without copying.
/// </summary>
sealed unsafe class RecordChunk : IDisposable
{
    /// <summary>The header in front of the texts of a record.</summary>
    struct Header
    {
        public DateTime Utc;
        public int TextLength;
        public int FileLength;
        public int FunctionLength;
        public int Line;
        public int ThreadId;
        public Level Level;
        public bool IsEcho;

        public readonly int Size => GetRecordSize(TextLength + FileLength + FunctionLength);
    }

    // Unused pages of a large allocation cost no physical memory.
    const int MaxRecords = 4096;
    const int DefaultSize = 512 << 10;

    readonly IRecordTarget?[] targets = new IRecordTarget?[MaxRecords];
    byte* memory;
    int size;
    int first;
    int end;
    int firstByte;
    int endByte;

    /// <summary>Creates a chunk that has space for at least the given record.</summary>
    public RecordChunk(in LogRecord record)
    {
        size = Math.Max(DefaultSize, GetRecordSize(record.TextsLength));
        memory = (byte*)NativeMemory.Alloc((nuint)size);
    }

    ~RecordChunk() => NativeMemory.Free(memory);

    public void Dispose()
    {
        GC.SuppressFinalize(this);
        NativeMemory.Free(memory);
        memory = null;
        size = 0;
    }

    public RecordChunk? Next { get; set; }

    public bool IsEmpty => first == end;

    public bool HasDefaultSize => size == DefaultSize;

    /// <summary>Returns whether the record fits into the chunk when the chunk is empty.</summary>
    public bool HasCapacityFor(in LogRecord record) => GetRecordSize(record.TextsLength) <= size;

    /// <summary>Adds a record. Returns false if the chunk is full.</summary>
    public bool TryAdd(IRecordTarget target, in LogRecord record)
    {
        int recordSize = GetRecordSize(record.TextsLength);
        if (end == MaxRecords || recordSize > size - endByte)
            return false;

        var header = (Header*)(memory + endByte);
        header->Utc = record.Utc;
        header->TextLength = record.Text.Length;
        header->FileLength = record.Location.File.Length;
        header->FunctionLength = record.Location.Function.Length;
        header->Line = record.Location.Line;
        header->ThreadId = record.ThreadId;
        header->Level = record.Level;
        header->IsEcho = record.IsEcho;

        var texts = new Span<byte>(header + 1, record.TextsLength);
        record.Text.CopyTo(texts);
        texts = texts[record.Text.Length..];
        record.Location.File.CopyTo(texts);
        record.Location.Function.CopyTo(texts[record.Location.File.Length..]);

        targets[end++] = target;
        endByte += recordSize;
        return true;
    }

    public void DropOldest()
    {
        firstByte += ((Header*)(memory + firstByte))->Size;
        first++;
    }

    /// <summary>Passes each record to its target.</summary>
    public void Deliver()
    {
        int offset = firstByte;
        for (int i = first; i < end; i++)
        {
            var header = (Header*)(memory + offset);
            byte* text = (byte*)(header + 1);
            byte* file = text + header->TextLength;
            byte* function = file + header->FileLength;
            IRecordTarget target = targets[i]!;
            target.Receive(
                new LogRecord
                {
                    Level = header->Level,
                    Utc = header->Utc,
                    ThreadId = header->ThreadId,
                    Logger = target.Name,
                    Location = new(new(file, header->FileLength), header->Line, new(function, header->FunctionLength)),
                    Text = new(text, header->TextLength),
                    IsEcho = header->IsEcho,
                }
            );
            offset += header->Size;
        }
    }

    public void Reset()
    {
        targets.AsSpan(0, end).Clear();
        first = end = firstByte = endByte = 0;
        Next = null;
    }

    /// <summary>Returns the size of a record with its header, aligned to 8 bytes.</summary>
    static int GetRecordSize(int textsLength) => checked(Unsafe.SizeOf<Header>() + textsLength + 7) & ~7;
}
