/*
 * Starts tweens on material properties, each registered under its type and the material's instance
 * ID and then advanced by the matching UpdateMaterial method.
 */
using Engine;
using ScriptHost;

namespace VoskEngine;

// Tweens that change material properties. Each material has at most one tween of each type, even for different properties.
public static partial class VoskTween
{
    public static MaterialColorEntity? DoMaterialColor(Material? material, string name, Color endpos, float delayed)
    {
        if (HotFix.Replaces(588, out MaterialColorEntity? result, material, name, endpos, delayed))
            return result;
        // The name goes only into the entity, while Start takes its key from the material, so a
        // later color tween leaves this one's property at the value it had reached.
        return material.Exists() ? Start<MaterialColorEntity>(new(material, name, endpos), material, delayed) : null;
    }

    public static MaterialVectorEntity? DoMaterialVector(Material? material, string name, Vector4 vector4, float delayed)
    {
        if (HotFix.Replaces(590, out MaterialVectorEntity? result, material, name, vector4, delayed))
            return result;
        // Color, vector and float tweens are kept in separate dictionaries, so one of each can run
        // on the same material.
        return material.Exists() ? Start<MaterialVectorEntity>(new(material, name, vector4), material, delayed) : null;
    }

    public static MaterialFloatEntity? DoMaterialFloat(Material? material, string name, float value, float delayed)
    {
        if (HotFix.Replaces(592, out MaterialFloatEntity? result, material, name, value, delayed))
            return result;
        return material.Exists() ? Start<MaterialFloatEntity>(new(material, name, value), material, delayed) : null;
    }
}
