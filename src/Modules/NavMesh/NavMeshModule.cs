using Interpreter.Binding;

namespace Modules.NavMesh;

/// <summary>The module "vosk_nav_mesh": units that walk over a surface of polygons.</summary>
[PyModule("vosk_nav_mesh")]
public static partial class NavMeshModule;
