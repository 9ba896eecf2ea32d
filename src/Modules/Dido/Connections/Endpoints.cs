using System.Net;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido;

[assembly: PyConverter(typeof(EndpointConverter))]

namespace Modules.Dido;

static class Endpoints
{
    /// <summary>Returns the text of an endpoint for the log.</summary>
    public static string Describe(EndPoint? endpoint) => endpoint is IPEndPoint ip ? $"{ip.Address}:{ip.Port}" : ":0";
}

/// <summary>Converts endpoints. In scripts, an endpoint is a dict: {"addr": "127.0.0.1", "port": 80}.</summary>
sealed class EndpointConverter : PyConverter<IPEndPoint>
{
    public override bool Matches(BorrowedRef value, bool exact) => TypeChecks.Is(value, TypeFlags.DictSubclass);

    public override IPEndPoint Read(BorrowedRef value)
    {
        if (!Matches(value, exact: true))
            throw new PyTypeMismatchException(value, "an endpoint dict");
        string address = FromPython.String(GetItem(value, "addr"u8));
        int port = FromPython.UInt16(GetItem(value, "port"u8));
        return IPAddress.TryParse(address, out var ipAddress)
            ? new(ipAddress, port)
            : throw new ArgumentException($"'{address}' is not a numeric address.");
    }

    public override unsafe NewRef Write(IPEndPoint value)
    {
        NewRef dict = PyError.Check(CPython.PyDict_New());
        using NewRef address = ToPython.Value(value.Address.ToString());
        using NewRef port = ToPython.Value(value.Port);
        fixed (
            byte* addressKey = "addr"u8,
                portKey = "port"u8
        )
        {
            PyError.Check(CPython.PyDict_SetItemString(dict.Borrow(), addressKey, address.Borrow()));
            PyError.Check(CPython.PyDict_SetItemString(dict.Borrow(), portKey, port.Borrow()));
        }
        return dict;
    }

    static unsafe BorrowedRef GetItem(BorrowedRef dict, ReadOnlySpan<byte> key)
    {
        fixed (byte* name = key)
        {
            BorrowedRef item = CPython.PyDict_GetItemString(dict, name);
            return !item.IsNull ? item : throw new ArgumentException("An endpoint dict needs the keys \"addr\" and \"port\".");
        }
    }
}
