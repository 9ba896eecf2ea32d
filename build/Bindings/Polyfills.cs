namespace System.Runtime.CompilerServices;

/// <summary>Lets the compiler accept records in a library that the compiler itself loads.</summary>
static class IsExternalInit { }
