/*
 * Loads the demo screen, presses its buttons by name and checks the list behind them after a
 * simulated frame.
 */
using Engine;
using Engine.UI;
using EngineTests;
using VoskEngine;

namespace GameTests.Lists;

/// <summary>Tests the demo screen for lists in the content.</summary>
public sealed class ListDemoTests : UITest
{
    [Fact]
    public void DemoButtonsChangeList()
    {
        const string File = "Assets/Package/ui/lists.json";
        var screen = (SceneObject)AssetFormats.Load(File, ContentFolder.ReadBytes(File), typeof(SceneObject))!;
        Engine.Object.Instantiate(screen);
        InputSimulator.Wait(1);
        IScrollList list = SceneObject.Find("Grid")!.GetComponent<GridScrollListDemo>()!.list;
        InputField number = SceneObject.Find("InputNumber")!.GetComponent<InputField>()!;
        Assert.Equal(100, list.ItemCount);
        Press("RemoveAt", "");
        Assert.Equal(1, list.GetDatasCopy<object>()[0]);
        Press("Remove", "50");
        // The value 50 is already gone, so the second press changes nothing: 100 - 1 - 1 = 98
        // entries remain.
        Press("Remove", "50");
        Press("AddRange", "12");
        // Text that is not a number adds no entries here, whereas Insert reports a FormatException
        // below.
        Press("AddRange", "many");
        Press("Insert", "1");
        Assert.Equal(98 + 12 + 1, list.ItemCount);
        Press("Insert", "many");
        Assert.Contains("FormatException", TakeProblem());
        // The list has 111 entries, so 110 is the last index.
        Press("ScrollToItem", "110");
        Assert.True(list.CheckItemShowing(110));
        Press("Clear", "");
        Assert.Equal(0, list.ItemCount);

        void Press(string button, string input)
        {
            // The text is set first because the button handler reads it when it is invoked.
            number.text = input;
            SceneObject.Find(button)!.GetComponent<Button>()!.onClick.Invoke();
            InputSimulator.Wait(1);
        }
    }
}
