using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.ConnStatus")]
public enum ConnStatus
{
    /// <summary>Created, but never connected.</summary>
    Born,
    Connecting,
    Established,
    Closed,
}
