/*
 * Compares the list of members closed to scripts, which the ScriptBindingsAttribute on
 * VAzavizBinder's assembly carries as OmittedMembers, with the accepted list in the source tree.
 * When they differ, the test writes the current list to its output directory and fails with the
 * differences and the command that accepts them.
 */
using System.Reflection;
using System.Runtime.CompilerServices;
using ScriptHost;

namespace ScriptApi.Tests;

public class ExcludedMembersTests
{
    [Fact]
    public void ExcludedMembersMatchAcceptedList()
    {
        string currentText = typeof(VAzavizBinder).Assembly.GetCustomAttribute<ScriptBindingsAttribute>()!.OmittedMembers + "\n";
        string acceptedFile = Path.Combine(Path.GetDirectoryName(GetThisFile())!, "..", "..", "src", "ScriptApi", "left-out.txt");
        acceptedFile = Path.GetFullPath(acceptedFile);
        // A missing accepted file counts as an empty list, so the test then fails and reports the
        // current members as new.
        string acceptedText = File.Exists(acceptedFile) ? File.ReadAllText(acceptedFile) : "";
        if (currentText == acceptedText)
            return;
        string currentFile = Path.Combine(AppContext.BaseDirectory, "left-out.txt");
        File.WriteAllText(currentFile, currentText);
        string[] acceptedMembers = acceptedText.Split('\n'),
            currentMembers = currentText.Split('\n');
        Assert.Fail(
            $"""
            The members that scripts cannot use have changed.
            New in the list:
              {string.Join("\n  ", currentMembers.Except(acceptedMembers))}
            Removed from the list:
              {string.Join("\n  ", acceptedMembers.Except(currentMembers))}
            To let scripts use a member, give it convertible types (see ScriptApiAttribute). To exclude it permanently, mark it
            with NoVAzaviz. If the new list is correct, accept it:
              cp {currentFile} {acceptedFile}
            """
        );
    }

    /// <summary>
    /// The compiler fills in path at the call, so the accepted file is found relative to this
    /// source file, not to the working directory.
    /// </summary>
    static string GetThisFile([CallerFilePath] string path = "") => path;
}
