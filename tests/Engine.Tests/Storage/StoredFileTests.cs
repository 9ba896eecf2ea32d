using System.Text;
using Engine;

namespace EngineTests.Storage;

public class StoredFileTests : EngineTest
{
    static SceneObject Load(string json) =>
        (SceneObject)AssetFormats.Load("test.json", Encoding.UTF8.GetBytes(json), typeof(SceneObject))!;

    static string Text(byte[] file) => Encoding.UTF8.GetString(file);

    [Fact]
    public void WhatIsWrittenIsReadAgain()
    {
        var root = new SceneObject("root") { tag = "Effect", layer = LayerMask.NameToLayer("UI") };
        var child = new SceneObject("child", active: false);
        child.transform.SetParent(root.transform);
        child.transform.localPosition = new(1f, 2.5f, 0.1f);
        Everything everything = root.AddComponent<Everything>();
        everything.number = 12;
        everything.most = 1e20f;
        everything.text = "Grüße, \"Welt\"";
        everything.mood = Mood.Wild;
        everything.place = new(1f, 2f, 3f);
        everything.turn = Quaternion.Euler(10f, 20f, 30f);
        everything.color = new(0.1f, 0.2f, 3f, 0.5f);
        everything.layers = LayerMask.GetMask("UI", "Terrain");
        everything.curve = AnimationCurve.EaseInOut(0f, 1f, 2f, 5f);
        everything.entry.below = [new() { key = "below" }];
        everything.span.to = 4f;
        everything.entries = [new() { count = 1 }, new()];
        everything.numbers = [1f, float.NegativeInfinity];
        everything.set = [5, 6];
        everything.target = child;
        everything.other = child.AddComponent<Everything>();
        everything.other.other = everything;
        everything.path = [child.transform, null];
        everything.onChange.listeners.Add(new() { target = child, method = "SetActive" });
        everything.rules = new() { name = "local", gravity = 1.6f };
        everything.Secret = 1L << 60;
        everything.Rate = 0.25;
        everything.passing = 99;
        everything.enabled = false;
        child.AddComponent<Mapped>().map["a"] = 1;

        byte[] file = StoredFile.Write(root);
        Everything read = Load(Text(file)).GetComponent<Everything>()!;
        Assert.Equal(Text(file), Text(StoredFile.Write(read.sceneObject)));

        SceneObject readChild = read.transform.GetChild(0).sceneObject;
        Assert.Equal(("root", "Effect", 1), (read.name, read.tag, read.sceneObject.layer));
        Assert.False(readChild.activeSelf);
        Assert.Equal(new(1f, 2.5f, 0.1f), readChild.transform.localPosition);
        Assert.Equal(("Grüße, \"Welt\"", 1e20f, 1L << 60, 0.25), (read.text, read.most, read.Secret, read.Rate));
        Assert.Equal(everything.turn, read.turn);
        Assert.Equal(everything.layers, read.layers);
        Assert.Equal(3f, read.curve.Evaluate(1f), 1e-5f);
        Assert.Equal(("owner's", "below"), (read.entry.key, read.entry.below![0].key));
        Assert.Same(readChild, read.target);
        Assert.Same(readChild.GetComponent<Everything>(), read.other);
        Assert.Same(read, read.other!.other);
        Assert.Equal([readChild.transform, null], read.path);
        Assert.Same(readChild, read.onChange.listeners[0].target);
        Assert.Equal((1.6f, 1), (read.rules!.gravity, read.rules.loads));
        Assert.Equal((1, false), (read.passing, read.enabled));
        Assert.Equal(1, readChild.GetComponent<Mapped>()!.map["a"]);
    }

    /// <summary>
    /// A value must be written if it differs from the initial value of its owner, even if it is the default of its type.
    /// </summary>
    [Fact]
    public void PartsOfAnObjectCanBeSetBackToTheDefaultsOfTheirTypes()
    {
        Everything everything = new SceneObject("o").AddComponent<Everything>();
        Assert.Equal("owner's", Again().labels.all.Single());
        everything.entry.key = "none";
        everything.span.from = 0f;
        everything.curve = new();
        everything.labels.all = [];
        everything.spans = [new(), new() { from = 0f }];

        Everything read = Again();
        Assert.Equal(("none", 0f, 0), (read.entry.key, read.span.from, read.curve.length));
        Assert.Empty(read.labels.all);
        Assert.Equal(everything.spans, read.spans);

        Everything Again() => Load(Text(StoredFile.Write(everything.sceneObject))).GetComponent<Everything>()!;
    }

    [Fact]
    public void PeopleWriteOnlyWhatDiffers()
    {
        SceneObject o = Load(
            """
            {
                // Angles are in degrees. Trailing commas are allowed.
                "name": "lamp",
                "transform": { "rotation": [0, 90, 0] },
                "components": [{ "EngineTests.Storage.Everything": { "entry": { "count": 1 }, "mood": 1, "layers": ["UI"], } }]
            }
            """
        );
        AssertNear(Vector3.right, o.transform.forward);
        Everything everything = o.GetComponent<Everything>()!;
        Assert.Equal(("owner's", 1), (everything.entry.key, everything.entry.count));
        Assert.Equal((Mood.Wild, 2), (everything.mood, (int)everything.layers));
        Assert.Equal("default", everything.text);
    }

    [Fact]
    public void FaultsNameFileObjectAndFieldAndTheRestIsLoaded()
    {
        SceneObject o = Load(
            """
            {
                "name": "town",
                "layer": "Nowhere",
                "tag": null,
                "children": [
                    5,
                    {
                        "name": "lamp",
                        "components": [
                            { "No.Such.Type": { "a": 1 } },
                            { "No.Such.Type": { "a": 1 } },
                            { "EngineTests.Storage.Entry": {} },
                            {
                                "EngineTests.Storage.Everything": {
                                    "number": "many",
                                    "entries": [{ "count": 2 }, { "count": [] }],
                                    "place": [1, 2],
                                    "target": "#nobody",
                                    "gone": 1,
                                    "entries": null,
                                    "rules": "rules/missing.json",
                                    "text": "read"
                                }
                            }
                        ]
                    }
                ]
            }
            """
        );
        Assert.Equal("test.json, town: layer: there is no layer \"Nowhere\"", TakeProblem());
        Assert.Equal("test.json, town: tag: null is not a valid string", TakeProblem());
        Assert.Equal("test.json, town: 5 is not a scene object", TakeProblem());
        Assert.Contains("there is no type No.Such.Type", TakeProblem());
        Assert.Contains("EngineTests.Storage.Entry is not a Component", TakeProblem());
        const string Place = "test.json, town/lamp, EngineTests.Storage.Everything, ";
        Assert.Equal(Place + "number: \"many\" is not a valid Int32", TakeProblem());
        Assert.Equal(Place + "entries[1].count: [] is not a valid Int32", TakeProblem());
        Assert.Equal(Place + "place: [1, 2] should be a list of 3 numbers: x, y, z", TakeProblem());
        Assert.Equal(Place + "target: no object of the file has the id \"nobody\"", TakeProblem());
        Assert.StartsWith(Place + "gone: ", TakeProblem());
        Assert.Equal("test.json, town/lamp, EngineTests.Storage.Everything: entries cannot be null", TakeProblem());
        Assert.Equal(Place + "rules: there is no Rules at \"rules/missing.json\" in the content", TakeProblem());

        Everything everything = o.GetComponentInChildren<Everything>(includeInactive: true)!;
        Assert.Equal((3, "read", 7), (everything.number, everything.text, everything.entries[1].count));
    }

    [Fact]
    public void OfABrokenTextAllIsLoadedThatStandsBeforeTheMistake()
    {
        SceneObject o = Load(
            """
            {
                "name": "town",
                "children": [
                    { "name": "lamp", "components": [{ "EngineTests.Storage.Everything": { "number": 4, "text" "x" } }] },
                    { "name": "lost" }
            """
        );
        Assert.StartsWith("test.json, line 4, town/lamp, at number: ", TakeProblem());
        Assert.Equal(4, o.transform.Find("lamp")!.GetComponent<Everything>()!.number);
    }

    [Fact]
    public void ATextInAnotherEncodingLosesOnlyLetters()
    {
        byte[] text = Encoding.Latin1.GetBytes("{\n\"name\": \"Brücke\", \"tag\": \"Effect\" }");
        var bridge = (SceneObject)AssetFormats.Load("bridge.json", text, typeof(SceneObject))!;
        Assert.StartsWith("bridge.json, line 2: the text is not in UTF-8", TakeProblem());
        Assert.Equal(("Br\uFFFDcke", "Effect"), (bridge.name, bridge.tag));
    }

    [Fact]
    public void AnAssetMayHoldOthersInPlace()
    {
        byte[] text = Encoding.UTF8.GetBytes(
            """
            { "EngineTests.Storage.Rules": { "parent": { "EngineTests.Storage.Rules": { "gravity": 2 }, "name": "moon" } } }
            """
        );
        var rules = (Rules)AssetFormats.Load("rules/earth.json", text, typeof(SettingsAsset))!;
        Assert.Equal(("earth", 9.81f, 1), (rules.name, rules.gravity, rules.loads));
        Assert.Equal(("moon", 2f), (rules.parent!.name, rules.parent.gravity));
        Assert.Null(AssetFormats.Load("rules/earth.json", text, typeof(SceneObject)));

        // Assets that reference each other are written once each.
        rules.parent.parent = rules;
        var read = (Rules)AssetFormats.Load("x.json", StoredFile.Write(rules), typeof(Rules))!;
        Assert.Same(read, read.parent!.parent);
    }
}
