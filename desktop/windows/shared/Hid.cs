/*
 * Finds an HID device by its ids and product name and exchanges reports with it through hid.dll.
 * Find goes through the paths that Paths collects from the Windows device list, opens each one,
 * and keeps the first handle whose device matches and answers. The HidInterface that it returns
 * owns this handle until Dispose. Later transfers go through Check, which turns a failed call into
 * a Win32Exception.
 */
using System;
using System.ComponentModel;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using Microsoft.Win32.SafeHandles;

/// An HID interface of a device. Other programs may have it open at the same time.
public sealed class HidInterface : IDisposable
{
    readonly SafeFileHandle handle;

    /// <summary>
    /// Private, so instances come from Find and have already answered a feature report once.
    /// </summary>
    HidInterface(SafeFileHandle handle)
    {
        this.handle = handle;
    }

    /// Finds the first interface that answers with the feature report. Other makers may use the same ids, so the
    /// product's name must contain the given word. Some devices only answer a question, which is a feature report too.
    /// For all others it is empty.
    public static HidInterface Find(
        int vendorId, int productId, string name, byte[] question, byte featureReport, int length)
    {
        // Remembers that a matching device was seen, so the final error can tell a silent device
        // from an absent one.
        bool plugged = false;
        foreach (string path in Paths())
        {
            // Without read or write access, Windows still transfers reports, and other programs don't block them.
            SafeFileHandle handle = CreateFile(path, 0, 3, IntPtr.Zero, 3, 0, IntPtr.Zero);
            var attributes = new Attributes { Size = Marshal.SizeOf(typeof(Attributes)) };
            if (!handle.IsInvalid && HidD_GetAttributes(handle, ref attributes)
                && attributes.VendorId == vendorId && attributes.ProductId == productId
                && ProductName(handle).IndexOf(name, StringComparison.OrdinalIgnoreCase) >= 0)
            {
                plugged = true;
                var buffer = new byte[length];
                // The first byte selects the report and counts towards the length, which therefore
                // has to be at least 1.
                buffer[0] = featureReport;
                bool asked = question.Length == 0 || HidD_SetFeature(handle, question, question.Length);
                if (asked && HidD_GetFeature(handle, buffer, buffer.Length)) return new HidInterface(handle);
            }
            // Closes the handle of each interface that was passed over before the next one is
            // opened.
            handle.Dispose();
        }
        throw new IOException(plugged ? "The device did not answer." : "The device is not connected.");
    }

    /// Sends an output report. Its first byte is the report's id.
    public void SendOutput(byte[] report)
    {
        Check(HidD_SetOutputReport(handle, report, report.Length));
    }

    public void SendFeature(byte[] report)
    {
        Check(HidD_SetFeature(handle, report, report.Length));
    }

    /// <summary>
    /// Returns the whole buffer, with the report's id still at index 0 and the data from index 1.
    /// The length includes the id.
    /// </summary>
    public byte[] ReadFeature(byte reportId, int length)
    {
        var report = new byte[length];
        report[0] = reportId;
        Check(HidD_GetFeature(handle, report, report.Length));
        return report;
    }

    public void Dispose()
    {
        handle.Dispose();
    }

    static string ProductName(SafeFileHandle device)
    {
        var text = new byte[254]; // longest name that USB allows
        // The whole buffer is decoded, so zero characters follow a short name. Find only looks for
        // a word in it; a test for equality would fail.
        return HidD_GetProductString(device, text, text.Length) ? Encoding.Unicode.GetString(text) : "";
    }

    /// <summary>
    /// Reads the error code that the last import with SetLastError stored, so no other such call
    /// may come between the transfer and this check.
    /// </summary>
    static void Check(bool done)
    {
        if (!done) throw new Win32Exception(Marshal.GetLastWin32Error());
    }

    /// <summary>
    /// Returns the paths of all HID interfaces that are present, whatever their maker. Find does
    /// the filtering.
    /// </summary>
    static System.Collections.Generic.List<string> Paths()
    {
        var paths = new System.Collections.Generic.List<string>();
        Guid hid;
        HidD_GetHidGuid(out hid);
        IntPtr list = SetupDiGetClassDevs(ref hid, IntPtr.Zero, IntPtr.Zero, 0x12); // present, with interfaces
        try
        {
            var found = new InterfaceData { Size = Marshal.SizeOf(typeof(InterfaceData)) };
            for (int index = 0; SetupDiEnumDeviceInterfaces(list, IntPtr.Zero, ref hid, index, ref found); index++)
            {
                int size;
                // Called without a buffer, this fails as intended and only reports the needed
                // size, so its result is ignored.
                SetupDiGetDeviceInterfaceDetail(list, ref found, IntPtr.Zero, 0, out size, IntPtr.Zero);
                IntPtr detail = Marshal.AllocHGlobal(size);
                try
                {
                    // Size of the structure itself: a number and the first character of the path.
                    Marshal.WriteInt32(detail, IntPtr.Size == 8 ? 8 : 6);
                    // The path starts at byte 4 in both cases. The size of 8 in a 64-bit process
                    // is 4 + 2 bytes plus padding.
                    if (SetupDiGetDeviceInterfaceDetail(list, ref found, detail, size, out size, IntPtr.Zero))
                        paths.Add(Marshal.PtrToStringUni(IntPtr.Add(detail, 4)));
                }
                finally
                {
                    Marshal.FreeHGlobal(detail);
                }
            }
        }
        finally
        {
            // Windows keeps the list until it is destroyed, so this also has to run if reading a
            // path throws.
            SetupDiDestroyDeviceInfoList(list);
        }
        return paths;
    }

    /// <summary>
    /// Windows expects Size to be set before the call. It is 12: 4 bytes, three times 2 bytes, and
    /// 2 of padding.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    struct Attributes
    {
        public int Size;
        public ushort VendorId;
        public ushort ProductId;
        public ushort Version;
    }

    /// <summary>
    /// Its Size is 32 bytes in a 64-bit process and 28 in a 32-bit one, because Reserved is as wide
    /// as a pointer.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    struct InterfaceData
    {
        public int Size;
        public Guid Class;
        public int Flags;
        public IntPtr Reserved;
    }

    [DllImport("hid.dll")]
    static extern void HidD_GetHidGuid(out Guid hid);

    /// <summary>
    /// The HID functions return a BOOLEAN of one byte. Without U1, four bytes would be read, and
    /// leftovers in the upper three could turn false into true.
    /// </summary>
    [DllImport("hid.dll")]
    [return: MarshalAs(UnmanagedType.U1)]
    static extern bool HidD_GetAttributes(SafeFileHandle device, ref Attributes attributes);

    [DllImport("hid.dll")]
    [return: MarshalAs(UnmanagedType.U1)]
    static extern bool HidD_GetProductString(SafeFileHandle device, byte[] text, int length);

    [DllImport("hid.dll", SetLastError = true)]
    [return: MarshalAs(UnmanagedType.U1)]
    static extern bool HidD_GetFeature(SafeFileHandle device, byte[] report, int length);

    [DllImport("hid.dll", SetLastError = true)]
    [return: MarshalAs(UnmanagedType.U1)]
    static extern bool HidD_SetFeature(SafeFileHandle device, byte[] report, int length);

    [DllImport("hid.dll", SetLastError = true)]
    [return: MarshalAs(UnmanagedType.U1)]
    static extern bool HidD_SetOutputReport(SafeFileHandle device, byte[] report, int length);

    /// <summary>
    /// A path that can't be opened gives an invalid handle instead of an exception, which is why
    /// Find tests IsInvalid.
    /// </summary>
    [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern SafeFileHandle CreateFile(
        string path, uint access, uint share, IntPtr security, uint creation, uint flags, IntPtr template);

    [DllImport("setupapi.dll", CharSet = CharSet.Unicode)]
    static extern IntPtr SetupDiGetClassDevs(ref Guid classId, IntPtr enumerator, IntPtr window, int flags);

    [DllImport("setupapi.dll")]
    static extern bool SetupDiEnumDeviceInterfaces(
        IntPtr list, IntPtr device, ref Guid classId, int index, ref InterfaceData found);

    [DllImport("setupapi.dll", CharSet = CharSet.Unicode)]
    static extern bool SetupDiGetDeviceInterfaceDetail(
        IntPtr list, ref InterfaceData found, IntPtr detail, int size, out int needed, IntPtr device);

    [DllImport("setupapi.dll")]
    static extern bool SetupDiDestroyDeviceInfoList(IntPtr list);
}
