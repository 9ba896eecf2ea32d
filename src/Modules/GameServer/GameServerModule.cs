using Interpreter.Binding;

namespace Modules.GameServer;

/// <summary>The module "vosk_brindle_mesh_client", with which scripts connect to the game server.</summary>
[PyModule("vosk_brindle_mesh_client")]
public static partial class GameServerModule;
