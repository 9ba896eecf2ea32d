using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskPallad;

/// <summary>An image whose picture scripts choose by the player's language.</summary>
[ScriptApi]
public sealed class VoskImage : Image
{
    /// <summary>What scripts know the picture by.</summary>
    public string img_path = "";

    /// <summary>Scripts give the picture. Without it the image is off until somebody switches it on.</summary>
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
