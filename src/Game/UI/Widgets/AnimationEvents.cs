using Engine;
using Engine.UI;
using Random = Engine.Random;

/// <summary>
/// Handles the events of the animation clip for a rolling die. The displayed number changes randomly until the result is shown.
/// </summary>
public sealed class AnimationEvents : Component
{
    const string ValuePath = "dice_normal/dice/value";
    const int Faces = 20;

    public bool anim_start;
    public string result = "";
    public bool random_end;

    public void set_anim_start() => (anim_start, random_end) = (true, false);

    public void set_result(string res) => result = res;

    public void show_result()
    {
        random_end = true;
        ShowText(result);
    }

    public void random_num()
    {
        if (!random_end)
            ShowText($"{Random.Range(0, Faces)}");
    }

    public override void Update()
    {
        if (anim_start)
            random_num();
    }

    void ShowText(string text)
    {
        if (transform.Find(ValuePath)?.GetComponent<Label>() is { } label)
            label.text = text;
    }
}
