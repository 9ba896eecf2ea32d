global using AsyncOverflowPolicy = Ambrix.XLog.AsyncOverflowPolicy;
global using Level = Ambrix.XLog.Level;
