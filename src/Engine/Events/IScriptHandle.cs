namespace Engine.Events;

/// <summary>Keeps a function or value of a script for the object in whose field it is.</summary>
public interface IScriptHandle;
