using System.ComponentModel;
using System.Runtime.InteropServices;
using Microsoft.Win32.SafeHandles;

namespace Modules.Dido;

/// <summary>Waits for many sockets with epoll. The cost of a wait depends only on the number of ready sockets.</summary>
sealed unsafe class Poller
{
    const int AddOperation = 1;
    const int DeleteOperation = 2;
    const int ModifyOperation = 3;
    const uint ReadEvent = 0x001;
    const uint WriteEvent = 0x004;
    const uint ErrorEvents = 0x008 | 0x010;
    const int CloseOnExec = 0x80000;
    const int MaxEvents = 256;

    /// <summary>
    /// The epoll descriptor. It is closed when nothing refers to the event loop any more, because sockets can outlive the
    /// script's reference to the loop.
    /// </summary>
    readonly SafeFileHandle epollHandle = new(Check(epoll_create1(CloseOnExec)), ownsHandle: true);
    readonly byte[] eventBuffer = GC.AllocateArray<byte>(MaxEvents * Event.Size, pinned: true);

    /// <summary>The watched sockets, indexed by descriptor.</summary>
    WatchedSocket?[] watchedSockets = new WatchedSocket?[64];

    /// <summary>Sets the events for which a socket is watched.</summary>
    public void Watch(WatchedSocket watched, Readiness readiness)
    {
        int descriptor = (int)watched.Socket.Handle;
        if (descriptor >= watchedSockets.Length)
            Array.Resize(ref watchedSockets, Math.Max(descriptor + 1, 2 * watchedSockets.Length));
        int operation =
            readiness == Readiness.None ? DeleteOperation
            : watched.AwaitedEvents == Readiness.None ? AddOperation
            : ModifyOperation;
        byte* eventPointer = stackalloc byte[Event.Size];
        Event.Write(
            eventPointer,
            ((readiness & Readiness.Read) != 0 ? ReadEvent : 0) | ((readiness & Readiness.Write) != 0 ? WriteEvent : 0),
            descriptor
        );
        Check(epoll_ctl(epollHandle.DangerousGetHandle(), operation, descriptor, eventPointer));
        watchedSockets[descriptor] = readiness == Readiness.None ? null : watched;
        watched.AwaitedEvents = readiness;
    }

    /// <summary>
    /// Waits until a socket is ready, but no longer than the given time. 0 means that the call does not wait. The call may return
    /// early.
    /// </summary>
    public void Wait(int milliseconds)
    {
        byte* firstEvent = (byte*)Marshal.UnsafeAddrOfPinnedArrayElement(eventBuffer, 0);
        int count = epoll_wait(epollHandle.DangerousGetHandle(), firstEvent, MaxEvents, milliseconds);
        if (count < 0 && Marshal.GetLastPInvokeError() != 4)
            Check(count);
        for (int i = 0; i < count; i++)
        {
            var (flags, descriptor) = Event.Read(firstEvent + i * Event.Size);
            if (watchedSockets[descriptor] is not { } watched)
                continue;
            Readiness ready = Readiness.None;
            if ((flags & (ReadEvent | ErrorEvents)) != 0)
                ready |= Readiness.Read;
            if ((flags & (WriteEvent | ErrorEvents)) != 0)
                ready |= Readiness.Write;
            watched.Signal(ready & watched.AwaitedEvents);
        }
    }

    static int Check(int result) => result >= 0 ? result : throw new Win32Exception(Marshal.GetLastPInvokeError());

    /// <summary>
    /// The kernel's epoll_event structure: 32 bits of event flags, then 64 bits of user data. It is packed on x64 and aligned on
    /// other architectures.
    /// </summary>
    static class Event
    {
        static readonly int dataOffset = RuntimeInformation.ProcessArchitecture == Architecture.X64 ? 4 : 8;

        public static readonly int Size = dataOffset + 8;

        public static void Write(byte* target, uint events, int descriptor)
        {
            *(uint*)target = events;
            *(long*)(target + dataOffset) = descriptor;
        }

        public static (uint Events, int Descriptor) Read(byte* source) => (*(uint*)source, (int)*(long*)(source + dataOffset));
    }

    [DllImport("libc", SetLastError = true)]
    static extern int epoll_create1(int flags);

    [DllImport("libc", SetLastError = true)]
    static extern int epoll_ctl(nint epoll, int operation, int descriptor, byte* eventPointer);

    [DllImport("libc", SetLastError = true)]
    static extern int epoll_wait(nint epoll, byte* events, int maxEvents, int milliseconds);
}
