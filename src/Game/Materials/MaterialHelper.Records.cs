using Engine;

namespace VoskEngine;

// The description of changes.
public sealed partial class MaterialHelper
{
    [ScriptApi]
    public enum MaterialOpType
    {
        None = 0,
        Add = 1,
        Remove = 2,
        Replace = 3,
        SetMatTexture = 4,
        SetMatRenderQueue = 5,
        SetParamColor = 6,
        SetParamFloat = 7,
        SetParamInt = 8,
        EnableKeyWord = 9,
        SetParamVector = 10,
    }

    /// <summary>A change of one or more materials. It may be applied later, when a material is loaded.</summary>
    /// <param name="matPath">
    /// The materials to change: the path of a material for all materials created from it, "" for all materials, or "default" for
    /// the original ones.
    /// </param>
    /// <param name="renderName">The name of a renderer, or "" for all renderers.</param>
    [ScriptApi]
    public record struct SetMaterialRecord(MaterialOpType type, string matPath, string renderName)
    {
        /// <summary>The name of the property or of the keyword.</summary>
        public string paramName = "";
        public float floatValue;

        /// <summary>The integer value or the render queue.</summary>
        public int intValue;
        public Color color;
        public Vector4 vector3;

        /// <summary>The index at which a material is added, or -1 for the end.</summary>
        public int addIndex;

        /// <summary>Whether a new material gets the textures of the original one.</summary>
        public bool isReplaceTex;

        public bool isEnable;

        /// <summary>The path of the texture, or "default" for the texture of the original material.</summary>
        public string texturePath = "";

        /// <summary>Whether a number or color is set even if the material does not have the property.</summary>
        public bool isGlobal;

        /// <summary>Returns whether this change makes an earlier change obsolete.</summary>
        internal readonly bool Overrides(in SetMaterialRecord other) =>
            type > MaterialOpType.Replace
            && (type, paramName, matPath, renderName) == (other.type, other.paramName, other.matPath, other.renderName);
    }
}
