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

    int first;

    public override void OnEnable()
    {
        // It is over, and is shown for another time.
        if (count_down < 1 && first > 0)
            Show(first);
    }

    public void ChangeCountDown()
    {
        first = Math.Max(first, count_down);
        Show(count_down - 1);
        if (count_down < 1)
            sceneObject.SetActive(false);
    }

    void Show(int number)
    {
        count_down = number;
        if (node.Exists())
            node.text = number.ToString(CultureInfo.InvariantCulture);
    }
}
