using System.ComponentModel;
using System.Runtime.InteropServices;
using Microsoft.Win32.SafeHandles;

namespace Modules.Dido;

/// <summary>Waits for many sockets with epoll. The time of a wait depends only on the number of ready sockets.</summary>
sealed unsafe class Poller
{
    const int Add = 1;
    const int Delete = 2;
    const int Modify = 3;
    const uint In = 0x001;
    const uint Out = 0x004;
    const uint Failed = 0x008 | 0x010;
    const int CloseOnExec = 0x80000;
    const int MostAtOnce = 256;

    /// <summary>
    /// The epoll descriptor. It is closed when nothing refers to the event loop any more, because sockets can outlive the
    /// script's reference to the loop.
    /// </summary>
    readonly SafeFileHandle epoll = new(Check(epoll_create1(CloseOnExec)), ownsHandle: true);
    readonly byte[] events = GC.AllocateArray<byte>(MostAtOnce * Event.Size, pinned: true);

    /// <summary>The watched sockets, indexed by descriptor.</summary>
    Watched?[] byDescriptor = new Watched?[64];

    /// <summary>Sets the events for which a socket is watched.</summary>
    public void Watch(Watched watched, Readiness wanted)
    {
        int descriptor = (int)watched.Socket.Handle;
        if (descriptor >= byDescriptor.Length)
            Array.Resize(ref byDescriptor, Math.Max(descriptor + 1, 2 * byDescriptor.Length));
        int operation =
            wanted == Readiness.None ? Delete
            : watched.Awaited == Readiness.None ? Add
            : Modify;
        byte* change = stackalloc byte[Event.Size];
        Event.Write(change, ((wanted & Readiness.Read) != 0 ? In : 0) | ((wanted & Readiness.Write) != 0 ? Out : 0), descriptor);
        Check(epoll_ctl(epoll.DangerousGetHandle(), operation, descriptor, change));
        byDescriptor[descriptor] = wanted == Readiness.None ? null : watched;
        watched.Awaited = wanted;
    }

    /// <summary>
    /// Waits until a socket is ready, but no longer than the given time. 0 means that the call does not wait. The call may return
    /// early.
    /// </summary>
    public void Wait(int milliseconds)
    {
        byte* first = (byte*)Marshal.UnsafeAddrOfPinnedArrayElement(events, 0);
        int count = epoll_wait(epoll.DangerousGetHandle(), first, MostAtOnce, milliseconds);
        if (count < 0 && Marshal.GetLastPInvokeError() != 4)
            Check(count);
        for (int i = 0; i < count; i++)
        {
            var (what, descriptor) = Event.Read(first + i * Event.Size);
            if (byDescriptor[descriptor] is not { } watched)
                continue;
            Readiness ready = Readiness.None;
            if ((what & (In | Failed)) != 0)
                ready |= Readiness.Read;
            if ((what & (Out | Failed)) != 0)
                ready |= Readiness.Write;
            watched.Signal(ready & watched.Awaited);
        }
    }

    static int Check(int result) => result >= 0 ? result : throw new Win32Exception(Marshal.GetLastPInvokeError());

    /// <summary>
    /// The kernel's epoll_event structure: 32 bits of event flags, then 64 bits of user data. It is packed on x64 and aligned on
    /// other architectures.
    /// </summary>
    static class Event
    {
        static readonly int dataAt = RuntimeInformation.ProcessArchitecture == Architecture.X64 ? 4 : 8;

        public static readonly int Size = dataAt + 8;

        public static void Write(byte* to, uint events, int descriptor)
        {
            *(uint*)to = events;
            *(long*)(to + dataAt) = descriptor;
        }

        public static (uint Events, int Descriptor) Read(byte* from) => (*(uint*)from, (int)*(long*)(from + dataAt));
    }

    [DllImport("libc", SetLastError = true)]
    static extern int epoll_create1(int flags);

    [DllImport("libc", SetLastError = true)]
    static extern int epoll_ctl(nint epoll, int operation, int descriptor, byte* change);

    [DllImport("libc", SetLastError = true)]
    static extern int epoll_wait(nint epoll, byte* events, int most, int milliseconds);
}
