using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido.Http;

/// <summary>A request of a session and, in time, the response to it. To scripts it is the function that responds.</summary>
[PyType("dido.http._respond")]
public sealed partial class Exchange
{
    readonly Session session;

    internal Exchange(Session session, bool isHead, bool keepsAlive) =>
        (this.session, IsHead, KeepsAlive) = (session, isHead, keepsAlive);

    internal bool IsHead { get; }

    /// <summary>Whether the peer wants to send more requests after this one.</summary>
    internal bool KeepsAlive { get; }

    /// <summary>The estimated memory in bytes that is in use until the request is answered.</summary>
    internal long Cost { get; init; }

    /// <summary>When the request came, on the steady clock.</summary>
    internal long Arrival { get; } = SteadyClock.Nanoseconds;

    internal Response? Response { get; set; }

    [Py("__call__")]
    public ErrorCode Respond(Response response)
    {
        if (!session.TakesResponses)
            return HttpErrors.Code(ServerError.SessionClosed);
        if (Response is not null)
            return HttpErrors.Code(ServerError.ResponseInvalid);
        Response = response;
        session.SendAnswered();
        return HttpErrors.Code(ServerError.OK);
    }
}
