namespace Engine.Rendering;

/// <summary>
/// Where shader text comes from: the folder "shaders" of the content, or texts that were added under the same names, as
/// packed assets do.
/// </summary>
static class ShaderFiles
{
    const string Folder = "shaders/";

    static readonly Dictionary<string, string> added = [];

    public static void Add(string name, string text) => added[name] = text;

    public static string? Read(string name) =>
        added.TryGetValue(name, out string? text) ? text
        : ContentFolder.Contains(Folder + name) ? ContentFolder.ReadText(Folder + name)
        : null;

    /// <summary>The file that an include line means: one of the shared ones, or one by its full name.</summary>
    public static string Find(string name) => Read("include/" + name) is null ? name : "include/" + name;
}
