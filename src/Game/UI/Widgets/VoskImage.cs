using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskPallad;

/// <summary>An image that scripts select according to the player's language.</summary>
[ScriptApi]
public sealed class VoskImage : Image
{
    /// <summary>The path with which scripts find the localized image.</summary>
    public string img_path = "";

    /// <summary>Whether scripts set the image when the component is created. Otherwise the component starts disabled.</summary>
    public bool use_default_img = true;

    public override void OnCreate()
    {
        if (!use_default_img)
            enabled = false;
        else if (VAzavizEnv.isInited)
            VAzavizEnv.PyCall("ui_api", "ChangeUIImage", this, img_path, GetInstanceID());
        base.OnCreate();
    }

    public override void OnDestroy()
    {
        if (use_default_img && VAzavizEnv.isInited)
            VAzavizEnv.PyCall("ui_api", "ReleaseMultiLangImage", GetInstanceID());
        base.OnDestroy();
    }
}
