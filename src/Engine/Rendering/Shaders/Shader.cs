namespace Engine;

/// <summary>
/// What a material draws with: passes with tags, fixed state and programs, declared properties and keywords. A shader
/// that does not compile draws in a loud colour and names file and line in the log.
/// </summary>
public sealed class Shader : Object
{
    internal Shader() { }

    /// <summary>The shader of that name among the loaded ones and those in the content folder; null when there is none.</summary>
    public static Shader? Find(string name) => throw new NotImplementedException();

    /// <summary>The number that stands for a property name for the rest of the run; 0 is no property.</summary>
    public static int PropertyToID(string name) => throw new NotImplementedException();

    /// <summary>The number that stands for a tag's name or value.</summary>
    public static int TagToID(string name) => throw new NotImplementedException();

    public int renderQueue => throw new NotImplementedException();
    public int passCount => throw new NotImplementedException();

    /// <summary>False when a program of it failed to compile.</summary>
    public bool isSupported => throw new NotImplementedException();

    /// <summary>The value of a pass's tag as an id, 0 when the pass lacks it.</summary>
    public int FindPassTagValue(int pass, int tag) => throw new NotImplementedException();

    // Globals take effect at once and last until they are set again.
    public static void SetGlobalFloat(int id, float value) => throw new NotImplementedException();

    public static void SetGlobalInt(int id, int value) => throw new NotImplementedException();

    public static void SetGlobalVector(int id, Vector4 value) => throw new NotImplementedException();

    public static void SetGlobalColor(int id, Color value) => throw new NotImplementedException();

    public static void SetGlobalMatrix(int id, Matrix4x4 value) => throw new NotImplementedException();

    public static void SetGlobalTexture(int id, Texture? value) => throw new NotImplementedException();

    public static void SetGlobalBuffer(int id, ComputeBuffer? value) => throw new NotImplementedException();

    public static void EnableKeyword(string keyword) => throw new NotImplementedException();

    public static void DisableKeyword(string keyword) => throw new NotImplementedException();

    public static bool IsKeywordEnabled(string keyword) => throw new NotImplementedException();
}
