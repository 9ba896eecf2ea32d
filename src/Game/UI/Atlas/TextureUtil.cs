using Ambrix.AssetBundles;
using Engine;
using Engine.Rendering;

namespace VoskPallad;

/// <summary>Draws textures into areas of a larger texture.</summary>
public static class TextureUtil
{
    const string ShaderPath = "Assets/Content/UI/Shader/drawtexture.shader";

    static readonly int matrixProperty = Shader.PropertyToID("_ImageMVP");
    static readonly int areaProperty = Shader.PropertyToID("_ShownPart");
    static readonly CommandBuffer copyCommands = new() { name = "Atlas" };

    public static Material? uploadMateral;
    public static Shader? drawtextureShader;
    public static AssetOperationHandle? op;
    static bool isShaderMissing;

    /// <summary>
    /// Gets whether the shader for drawing is available. It is loaded when it is first needed; a missing shader is logged once.
    /// </summary>
    public static bool CanDraw
    {
        get
        {
            if (uploadMateral.Exists())
                return true;
            Release();
            drawtextureShader = null;
            if (AssetSystem.CheckAssetPathIsValid(ShaderPath))
            {
                op = AssetSystem.LoadAssetSync(ShaderPath, typeof(Shader));
                drawtextureShader = op.AssetObject as Shader;
            }
            if (drawtextureShader is not null)
                uploadMateral = new(drawtextureShader);
            else if (!isShaderMissing)
                Debug.LogError($"Cannot pack UI textures into the atlas: shader {ShaderPath} is missing.");
            isShaderMissing = drawtextureShader is null;
            return !isShaderMissing;
        }
    }

    /// <summary>Gets a texture for elements that have nothing to display.</summary>
    internal static Texture2D EmptyTexture => field.Exists() ? field : field = new(1, 1) { name = "Nothing" };

    /// <summary>Draws a scaled texture into an area of another one. The remainder of the target does not change.</summary>
    /// <param name="margin">
    /// The width in texels of a border around the area, which repeats the outermost texels of the source.
    /// </param>
    public static void DrawTexture(Texture? source, RenderTexture? target, RectInt position, int margin = 0)
    {
        if (!source.Exists() || !target.Exists() || !CanDraw)
            return;
        float width = target.width,
            height = target.height;
        int outerWidth = position.width + 2 * margin,
            outerHeight = position.height + 2 * margin;
        // Convert the unit square to the position in clip space, from -1 to 1.
        Matrix4x4 clipMatrix =
            Matrix4x4.Translate(new(2f * (position.x - margin) / width - 1f, 2f * (position.y - margin) / height - 1f, 0f))
            * Matrix4x4.Scale(new(2f * outerWidth / width, 2f * outerHeight / height, 1f));
        uploadMateral!.SetMatrix(matrixProperty, DeviceInfo.GetGPUProjectionMatrix(clipMatrix, renderIntoTexture: true));
        (float x, float y) = (1f / position.width, 1f / position.height);
        uploadMateral.SetVector(areaProperty, new(outerWidth * x, outerHeight * y, -margin * x, -margin * y));
        Graphics.Blit(source, target, uploadMateral);
    }

    /// <summary>Copies an area of a texture to the same position in another one. The area is clipped to the source.</summary>
    public static void RenderTextureToTexture(RenderTexture source, Texture2D target, RectInt position)
    {
        int x = Math.Max(position.x, 0),
            y = Math.Max(position.y, 0);
        int width = Math.Min(position.xMax, source.width) - x,
            height = Math.Min(position.yMax, source.height) - y;
        copyCommands.CopyTexture(source, 0, 0, x, y, width, height, target, 0, 0, x, y);
        Graphics.ExecuteCommandBuffer(copyCommands);
        copyCommands.Clear();
    }

    public static void Release()
    {
        op?.Release();
        op = null;
        Engine.Object.Destroy(uploadMateral);
    }
}
