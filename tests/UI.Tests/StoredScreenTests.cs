/*
 * Loads a screen from JSON, places a copy of it on the canvas and compares the drawn frame with a
 * reference image. The screen combines nested layouts, a mask, a faded group and two references to
 * a picture that does not exist. Loading must report both references and still return a usable
 * object.
 */
using Engine;
using EngineTests.Rendering;
using EngineTests.UI;
using Tests;

namespace UITests;

/// <summary>Tests screens that are loaded from files.</summary>
public sealed class StoredScreenTests : UITest
{
    /// <summary>
    /// The column gives the title its height of 20 and the flexible goods area the rest. The grid
    /// cells are cut by the RectMask, except the third one, which is not maskable.
    /// </summary>
    const string ShopJson = """
        {
          "name": "shop",
          "transform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [-40, -30] },
          "components": [
            { "Engine.UI.Image": { "color": [0.15, 0.18, 0.28, 1] } },
            { "Engine.UI.ColumnLayout": { "padding": [10, 10, 10, 10], "spacing": 8, "fillAcross": true } }
          ],
          "children": [
            {
              "name": "title",
              "transform": { "sizeDelta": [100, 20] },
              "components": [{ "Engine.UI.Image": { "color": [0.9, 0.7, 0.3, 1] } }]
            },
            {
              "name": "goods",
              "components": [
                { "Engine.UI.LayoutElement": { "flexibleHeight": 1 } },
                { "Engine.UI.RectMask": {} },
                { "Engine.UI.GridLayout": { "cellSize": [40, 40], "spacing": [6, 6] } }
              ],
              "children": [
                { "components": [{ "Engine.UI.Image": { "color": [0.8, 0.2, 0.2, 1] } }] },
                { "components": [{ "Engine.UI.Image": { "sprite": "pictures/lost.png" } }] },
                { "components": [{ "Engine.UI.RawImage": { "color": [0.2, 0.7, 0.3, 1], "maskable": false } }] },
                { "components": [{ "Engine.UI.RawImage": { "texture": "pictures/lost.png" } }] },
                {
                  "components": [
                    { "Engine.UI.CanvasGroup": { "alpha": 0.4 } },
                    { "Engine.UI.Image": { "type": "Filled", "fillMethod": "Radial", "fillAmount": 0.6 } }
                  ]
                }
              ]
            }
          ]
        }
        """;

    [Fact]
    public void LoadedScreenWithMissingImagesMatchesReference()
    {
        // The stored files must exist while the screen is loaded, so they are kept until the end
        // of the test.
        using var files = new TestFiles { { "screens/shop.json", ShopJson } };
        SceneObject stored = Resources.Load<SceneObject>("screens/shop.json")!;
        // One report comes from the sprite of an Image, the other from the texture of a RawImage.
        // Both are expected before the copy is created.
        for (int i = 0; i < 2; i++)
            Assert.Contains("pictures/lost.png", TakeProblem());
        Engine.Object.Instantiate(stored, canvas.transform);
        Reference.Check(DrawFrame(), "StoredScreen");
    }
}
