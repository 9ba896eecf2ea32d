using System.Globalization;
using Engine;
using Engine.UI;

/// <summary>
/// Counts down in a label, by one at each call, and leaves at zero. Scenes bind the call to a timer or to an animation.
/// </summary>
public sealed class countdown : Component
{
    public int count_down = 5;
    public Label? node;

    public void ChangeCountDown()
    {
        count_down--;
        if (node.Exists())
            node.text = count_down.ToString(CultureInfo.InvariantCulture);
        if (count_down < 1)
            sceneObject.SetActive(false);
    }
}
