using System.Net.NetworkInformation;
using Engine;
using ScriptHost;

namespace VoskEngine;

[ScriptApi]
public static class CommonInterfaceUtil
{
    /// <summary>The hardware address of the first network card, in hexadecimal digits; empty when there is none.</summary>
    public static string GetMacAddress()
    {
        if (HotFix.Replaces(420, out string result))
            return result;
        foreach (NetworkInterface card in NetworkInterface.GetAllNetworkInterfaces())
        {
            Debug.Log(card.Description);
            string address = card.GetPhysicalAddress().ToString();
            // All machines have the loopback, and it has the same address everywhere: none.
            if (card.NetworkInterfaceType != NetworkInterfaceType.Loopback && address.Trim('0') != "")
                return address;
        }
        return "";
    }
}
