namespace Engine.Events;

/// <summary>Marks a handle that keeps a function or value of a script alive for as long as an object stores the handle.</summary>
public interface IScriptHandle;
