using System.Diagnostics;
using System.Globalization;
using Engine;
using Engine.Platform;
using Debug = Engine.Debug;

/// <summary>
/// Exports the paths of characters to data files of the game. Used by scene authors. The x axis is inverted in the files.
/// </summary>
public sealed class PointExport : Component
{
    /// <summary>The script that adds a path to the data tables of the game.</summary>
    const string pyPath = "../convert_scripts/roadpoint_excelutil.py";

    public static void ExportPoint(string pathDataPath, List<SceneObject> roadPoints)
    {
        using var file = new BinaryWriter(File.Create(pathDataPath));
        file.Write((uint)roadPoints.Count);
        foreach (SceneObject point in roadPoints)
        {
            Vector3 position = point.transform.localPosition;
            file.Write(-position.x);
            file.Write(position.y);
            file.Write(position.z);
        }
    }

    /// <summary>Writes the content of the file in the setting "roads.shownFile" to the console.</summary>
    public static void ImportPoint()
    {
        using var file = new BinaryReader(File.OpenRead(Settings.Get("roads.shownFile", "")));
        uint count = file.ReadUInt32();
        Debug.Log(count);
        for (uint i = 0; i < count; i++)
            Debug.Log(
                string.Create(CultureInfo.InvariantCulture, $"{-file.ReadSingle()} {file.ReadSingle()} {file.ReadSingle()}")
            );
    }

    /// <inheritdoc cref="CallPython"/>
    public static bool ExportExcel(string pathName, string pathDataPath) => CallPython(pathName, pathDataPath);

    public static void ImportExcel() { }

    /// <summary>Converts an exported path and waits for the result. Returns whether the conversion has succeeded.</summary>
    public static bool CallPython(string pathName, string pathDataPath)
    {
        string dataDirectory = Application.dataPath + "/../data/";
        string program = Settings.Get("roads.converter", "python.bat");
        // Prefer a program in the data directory.
        string localProgram = Path.Combine(dataDirectory, program);
        var startInfo = new ProcessStartInfo(
            File.Exists(localProgram) ? localProgram : program,
            [pyPath, Application.dataPath, pathName, pathDataPath]
        )
        {
            WorkingDirectory = dataDirectory,
        };
        try
        {
            using Process converter = Programs.Start(startInfo);
            converter.WaitForExit();
            return converter.ExitCode == 0;
        }
        catch (System.ComponentModel.Win32Exception e)
        {
            Debug.LogError($"Cannot start {program}: {e.Message}");
            return false;
        }
    }
}
