using System.Net.NetworkInformation;
using Engine;
using ScriptHost;

namespace VoskEngine;

[ScriptApi]
public static class CommonInterfaceUtil
{
    /// <summary>
    /// Returns the MAC address of the first network interface in hexadecimal digits, or an empty string if there is none.
    /// </summary>
    public static string GetMacAddress()
    {
        if (HotFix.Replaces(420, out string result))
            return result;
        foreach (NetworkInterface adapter in NetworkInterface.GetAllNetworkInterfaces())
        {
            Debug.Log(adapter.Description);
            string address = adapter.GetPhysicalAddress().ToString();
            // Skip the loopback interface, which has no MAC address.
            if (adapter.NetworkInterfaceType != NetworkInterfaceType.Loopback && address.Trim('0') != "")
                return address;
        }
        return "";
    }
}
