namespace System.Runtime.CompilerServices;

/// <summary>Required by the compiler for records. The target framework of source generators does not define it.</summary>
static class IsExternalInit { }
