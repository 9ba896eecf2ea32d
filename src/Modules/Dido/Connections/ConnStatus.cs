using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.ConnStatus")]
public enum ConnStatus
{
    /// <summary>Created, never connected.</summary>
    Born,
    Connecting,
    Established,
    Closed,
}
