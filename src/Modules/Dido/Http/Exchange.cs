using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido.Http;

/// <summary>A request of a session and its response. Scripts see the object as a function that sends the response.</summary>
[PyType("dido.http._respond")]
public sealed partial class Exchange
{
    readonly Session session;

    internal Exchange(Session session, bool isHead, bool keepsAlive) =>
        (this.session, IsHead, KeepsAlive) = (session, isHead, keepsAlive);

    internal bool IsHead { get; }

    /// <summary>Gets whether the peer may send more requests on the same connection.</summary>
    internal bool KeepsAlive { get; }

    /// <summary>Gets the estimated memory in bytes that is in use until the request is answered.</summary>
    internal long MemoryCost { get; init; }

    /// <summary>Gets the time on the steady clock at which the request arrived, in nanoseconds.</summary>
    internal long ArrivalTime { get; } = SteadyClock.Nanoseconds;

    internal Response? Response { get; set; }

    [Py("__call__")]
    public ErrorCode Respond(Response response)
    {
        if (!session.AcceptsResponses)
            return HttpErrors.ToErrorCode(ServerError.SessionClosed);
        if (Response is not null)
            return HttpErrors.ToErrorCode(ServerError.ResponseInvalid);
        Response = response;
        session.SendAvailableResponses();
        return HttpErrors.ToErrorCode(ServerError.OK);
    }
}
