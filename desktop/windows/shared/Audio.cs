/*
 * Reads and changes the sound endpoints of Windows through COM interfaces that are declared by
 * hand. AudioEndpoint.List asks the enumerator for the endpoints and reads each one's id, name,
 * state and default flag once, while volume and mute go to the device on each call.
 * OpenEffectSettings leads from an endpoint to an EffectSettings, which reads and writes numbers
 * in a property store. The declarations at the end have to match the native interfaces, since COM
 * finds methods by their position.
 */
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

/// An audio endpoint of Windows: an input or an output of a sound device.
public sealed class AudioEndpoint
{
    /// <summary>
    /// Kept to activate volume, mute and effects later. The public properties are a snapshot from
    /// construction and don't follow later changes.
    /// </summary>
    readonly IMMDevice device;

    public string Id { get; private set; }
    public string Name { get; private set; }
    /// The USB path of its device.
    public string Device { get; private set; }
    /// 1 active, 2 disabled, 4 not present, 8 unplugged.
    public int State { get; private set; }
    public bool IsDefault { get; private set; }

    AudioEndpoint(IMMDevice device, string defaultId)
    {
        this.device = device;
        Id = device.GetId();
        State = device.GetState();
        IsDefault = Id == defaultId;
        IPropertyStore properties = device.OpenPropertyStore(0);
        Name = Text(properties, new Guid("a45c254e-df1c-4efd-8020-67d146a850e0"), 14);
        Device = Text(properties, new Guid("b3f8fa53-0004-438e-9003-51a46e139bfc"), 2);
    }

    /// Returns the endpoints for playback (0) or recording (1), in any state.
    public static List<AudioEndpoint> List(int flow)
    {
        var enumerator = (IMMDeviceEnumerator)new MMDeviceEnumerator();
        IMMDevice preferred;
        // This method returns its HRESULT instead of throwing, so a system without a default
        // endpoint still gets its list, with no default found.
        string defaultId = enumerator.GetDefaultAudioEndpoint(flow, 0, out preferred) == 0 ? preferred.GetId() : "";
        // 15 is 1 + 2 + 4 + 8, the sum of the states, so disabled, missing and unplugged endpoints
        // are listed too.
        IMMDeviceCollection devices = enumerator.EnumAudioEndpoints(flow, 15);
        var endpoints = new List<AudioEndpoint>();
        for (int index = 0; index < devices.GetCount(); index++)
            endpoints.Add(new AudioEndpoint(devices.Item(index), defaultId));
        return endpoints;
    }

    // Methods instead of properties, because PowerShell treats a property that throws as empty.

    /// Returns the volume in percent, in the device's own steps.
    public double ReadVolume()
    {
        // The scalar runs from 0.0 to 1.0: 0.3333 becomes 33.3.
        return Math.Round(Control().GetMasterVolumeLevelScalar() * 100.0, 1);
    }

    /// <summary>
    /// Takes 0 to 100, so 45 is sent as 0.45. Windows rejects a scalar outside 0.0 to 1.0, which
    /// arrives here as an exception.
    /// </summary>
    public void SetVolume(double percent)
    {
        Control().SetMasterVolumeLevelScalar((float)(percent / 100), Guid.Empty);
    }

    public bool ReadMuted()
    {
        return Control().GetMute();
    }

    public void SetMuted(bool muted)
    {
        Control().SetMute(muted, Guid.Empty);
    }

    /// <summary>
    /// Activates the volume interface anew for each call. A failing HRESULT becomes an exception,
    /// because Activate isn't marked with PreserveSig.
    /// </summary>
    IAudioEndpointVolume Control()
    {
        return (IAudioEndpointVolume)device.Activate(typeof(IAudioEndpointVolume).GUID, 23, IntPtr.Zero);
    }

    /// Opens the user's settings of the endpoint's sound effects (Windows 11). Throws if the driver has no effects.
    public EffectSettings OpenEffectSettings(string context)
    {
        // The variant points to the 16 bytes of the class id, and Activate takes a pointer to the
        // variant, hence two unmanaged blocks.
        var parameter = new PropVariant { Type = 72, Value = Marshal.AllocCoTaskMem(16) }; // a class id
        IntPtr pointer = Marshal.AllocCoTaskMem(Marshal.SizeOf(typeof(PropVariant)));
        try
        {
            Marshal.Copy(new Guid(context).ToByteArray(), 0, parameter.Value, 16);
            Marshal.StructureToPtr(parameter, pointer, false);
            Guid store = typeof(IAudioSystemEffectsPropertyStore).GUID;
            var effects = (IAudioSystemEffectsPropertyStore)device.Activate(store, 23, pointer);
            return new EffectSettings(effects.OpenUserPropertyStore(2));
        }
        finally
        {
            // Both blocks are freed by hand, also if the context is no valid GUID or the driver
            // refuses the activation.
            Marshal.FreeCoTaskMem(parameter.Value);
            Marshal.FreeCoTaskMem(pointer);
        }
    }

    /// <summary>
    /// Reads a property as text. Only type 31 is read as a pointer to a UTF-16 string; any other
    /// type, such as that of an absent property, gives an empty string.
    /// </summary>
    static string Text(IPropertyStore properties, Guid format, int id)
    {
        var key = new PropertyKey { Format = format, Id = id };
        PropVariant value = properties.GetValue(ref key);
        try
        {
            return value.Type == 31 ? Marshal.PtrToStringUni(value.Value) : "";
        }
        finally
        {
            // Frees the string that Value points to. The return above has already copied it into a
            // managed string.
            PropVariantClear(ref value);
        }
    }

    [DllImport("ole32.dll")]
    static extern int PropVariantClear(ref PropVariant value);
}

/// Settings of sound effects: whole numbers by property id.
public sealed class EffectSettings
{
    readonly IPropertyStore properties;

    internal EffectSettings(IPropertyStore properties)
    {
        this.properties = properties;
    }

    /// Returns a setting, or null if the driver doesn't have it.
    public int? Read(string format, int id)
    {
        var key = new PropertyKey { Format = new Guid(format), Id = id };
        PropVariant value = properties.GetValue(ref key);
        // Types 3 and 19 are taken as whole numbers. ToInt64 is used because ToInt32 throws if a
        // 64-bit pointer value doesn't fit.
        return value.Type == 3 || value.Type == 19 ? (int?)value.Value.ToInt64() : null;
    }

    public void Write(string format, int id, int value)
    {
        var key = new PropertyKey { Format = new Guid(format), Id = id };
        var number = new PropVariant { Type = 3, Value = (IntPtr)value };
        properties.SetValue(ref key, ref number);
        // Each value is committed at once, so if a series of writes fails halfway, the earlier
        // ones remain.
        properties.Commit();
    }
}

[StructLayout(LayoutKind.Sequential)]
struct PropertyKey
{
    public Guid Format;
    public int Id;
}

/// <summary>
/// Mirrors the native PROPVARIANT: the type and three reserved fields take 2 bytes each, which puts
/// Value at offset 8.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
struct PropVariant
{
    public ushort Type;
    ushort reserved1;
    ushort reserved2;
    ushort reserved3;
    public IntPtr Value;
    /// <summary>
    /// Not read here. It fills the structure up to its native size, 24 bytes in a 64-bit process
    /// and 16 in a 32-bit one, so native code doesn't write past its end.
    /// </summary>
    IntPtr more;
}

[ComImport, Guid("BCDE0395-E52F-467C-8E3D-C4579291692E")]
class MMDeviceEnumerator { }

/// <summary>
/// A declaration may stop before the native interface ends, but it can't skip or reorder a method,
/// or calls would reach the wrong one.
/// </summary>
[ComImport, Guid("A95664D2-9614-4F35-A746-DE8DB63617E6"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IMMDeviceEnumerator
{
    IMMDeviceCollection EnumAudioEndpoints(int flow, int states);
    [PreserveSig]
    int GetDefaultAudioEndpoint(int flow, int role, out IMMDevice device);
}

[ComImport, Guid("0BD7A1BE-7A1A-44DB-8397-CC5392387B5E"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IMMDeviceCollection
{
    int GetCount();
    IMMDevice Item(int index);
}

[ComImport, Guid("D666063F-1587-4E43-81F1-B948E807363F"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IMMDevice
{
    /// <summary>
    /// The result's type depends on the requested GUID, so it comes back as a plain object that
    /// callers cast.
    /// </summary>
    [return: MarshalAs(UnmanagedType.IUnknown)]
    object Activate([MarshalAs(UnmanagedType.LPStruct)] Guid type, int context, IntPtr parameters);
    IPropertyStore OpenPropertyStore(int access);
    [return: MarshalAs(UnmanagedType.LPWStr)]
    string GetId();
    int GetState();
}

[ComImport, Guid("886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IPropertyStore
{
    int GetCount();
    PropertyKey GetAt(int index);
    PropVariant GetValue([In] ref PropertyKey key);
    void SetValue([In] ref PropertyKey key, [In] ref PropVariant value);
    void Commit();
}

/// <summary>
/// Methods that aren't called hold the places of those that are: GetMasterVolumeLevelScalar has to
/// stay seventh.
/// </summary>
[ComImport, Guid("5CDF2C82-841E-4546-9722-0CF74078229A"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IAudioEndpointVolume
{
    void RegisterControlChangeNotify(IntPtr client);
    void UnregisterControlChangeNotify(IntPtr client);
    int GetChannelCount();
    void SetMasterVolumeLevel(float level, [MarshalAs(UnmanagedType.LPStruct)] Guid context);
    void SetMasterVolumeLevelScalar(float level, [MarshalAs(UnmanagedType.LPStruct)] Guid context);
    float GetMasterVolumeLevel();
    float GetMasterVolumeLevelScalar();
    void SetChannelVolumeLevel(int channel, float level, [MarshalAs(UnmanagedType.LPStruct)] Guid context);
    void SetChannelVolumeLevelScalar(int channel, float level, [MarshalAs(UnmanagedType.LPStruct)] Guid context);
    float GetChannelVolumeLevel(int channel);
    float GetChannelVolumeLevelScalar(int channel);
    void SetMute([MarshalAs(UnmanagedType.Bool)] bool muted, [MarshalAs(UnmanagedType.LPStruct)] Guid context);
    [return: MarshalAs(UnmanagedType.Bool)]
    bool GetMute();
}

[ComImport, Guid("302AE7F9-D7E0-43E4-971B-1F8293613D2A"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IAudioSystemEffectsPropertyStore
{
    IPropertyStore OpenDefaultPropertyStore(int access);
    IPropertyStore OpenUserPropertyStore(int access);
}
