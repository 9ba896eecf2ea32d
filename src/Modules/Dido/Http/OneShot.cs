using System.Net;
using Modules.Chrono;

namespace Modules.Dido.Http;

/// <summary>Requests with a client of their own: connect, send, answer once, close.</summary>
static class OneShot
{
    /// <param name="url">A host alone will do: the scheme is the client's.</param>
    public static void Send(Client client, string url, Request request, Action<ErrorCode, Response>? handler, AnyDuration timeout)
    {
        string full = Url.SchemeEnd(url) >= 0 ? url : $"{client.Scheme}://{url}";
        Send(client, callback => client.Connect(full, callback), request, handler, timeout);
    }

    public static void Send(
        Client client,
        IPEndPoint remote,
        Request request,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout
    ) => Send(client, callback => client.Connect(remote, callback), request, handler, timeout);

    /// <summary>A request whose target comes from the URL.</summary>
    public static Request Request(Verb method, string url, Fields? fields, Slice body = default)
    {
        // A URL without a scheme has a target as well.
        _ = Url.TryParse(url, out Url parts);
        return RequestTo(method, parts.Target, fields, body);
    }

    public static Request RequestTo(Verb method, string target, Fields? fields, Slice body = default)
    {
        var request = new Request(new(method, target));
        fields?.CopyTo(request.Header.Fields);
        request.Body.Append(body);
        return request;
    }

    static void Send(
        Client client,
        Action<Action<ErrorCode>> connect,
        Request request,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout
    )
    {
        client.Loop.Keep(handler);
        client.KeepAlive = false;
        connect(error =>
        {
            if (error.Failed)
                client.End(error);
        });
        // Queued until the connection is there.
        client.Request(
            request,
            (error, response) =>
            {
                client.Close();
                handler.Finish(error, response);
            },
            timeout
        );
    }
}
