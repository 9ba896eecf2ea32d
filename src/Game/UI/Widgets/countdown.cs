using System.Globalization;
using Engine;
using Engine.UI;

/// <summary>
/// A countdown in a label. Each call of <see cref="ChangeCountDown"/> decreases the number by one, and the object is deactivated
/// at zero. Scenes call the method from a timer or an animation.
/// </summary>
public sealed class countdown : Component
{
    public int count_down = 5;
    public Label? node;

    int initialCount;

    public override void OnEnable()
    {
        // Restart a countdown that has ended when its object is enabled again.
        if (count_down < 1 && initialCount > 0)
            SetCount(initialCount);
    }

    public void ChangeCountDown()
    {
        initialCount = Math.Max(initialCount, count_down);
        SetCount(count_down - 1);
        if (count_down < 1)
            sceneObject.SetActive(false);
    }

    void SetCount(int number)
    {
        count_down = number;
        if (node.Exists())
            node.text = number.ToString(CultureInfo.InvariantCulture);
    }
}
