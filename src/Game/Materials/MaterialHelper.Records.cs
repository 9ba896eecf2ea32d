using Engine;

namespace VoskEngine;

// What is to be done with materials.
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

    /// <summary>One change. It may have to wait until a material has been loaded.</summary>
    /// <param name="matPath">The materials that are meant: those made from this one, "" for all, "default" for the original ones.</param>
    /// <param name="renderName">The name of a renderer; "" for all.</param>
    [ScriptApi]
    public record struct SetMaterialRecord(MaterialOpType type, string matPath, string renderName)
    {
        /// <summary>The name of the value, or the keyword.</summary>
        public string paramName = "";
        public float floatValue;

        /// <summary>Also the render queue.</summary>
        public int intValue;
        public Color color;
        public Vector4 vector3;

        /// <summary>Where a material is added; -1 for the end.</summary>
        public int addIndex;

        /// <summary>A new material gets the textures of the original one.</summary>
        public bool isReplaceTex;

        /// <summary>Whether a keyword is on.</summary>
        public bool isEnable;

        /// <summary>"default" for the texture that the original material has there.</summary>
        public string texturePath = "";

        /// <summary>Sets a number or a colour also where the material does not have it.</summary>
        public bool isGlobal;

        /// <summary>Of the two only the later one counts.</summary>
        internal readonly bool Overrides(in SetMaterialRecord other) =>
            type > MaterialOpType.Replace
            && (type, paramName, matPath, renderName) == (other.type, other.paramName, other.matPath, other.renderName);
    }
}
