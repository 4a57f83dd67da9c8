// Reads and writes Windows shortcuts with the id that ties a program's notifications and taskbar button together.
using System;
using System.Runtime.InteropServices;
using System.Runtime.InteropServices.ComTypes;
using System.Text;

public static class TamberlynShortcut
{
    [ComImport, Guid("00021401-0000-0000-C000-000000000046")]
    class ShellLink { }

    /// <summary>
    /// COM calls these methods by their position in the list, not by name. Those that nothing here
    /// calls hold the places of the others, so none may be removed or moved.
    /// </summary>
    [ComImport, Guid("000214F9-0000-0000-C000-000000000046"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IShellLink
    {
        void GetPath([Out, MarshalAs(UnmanagedType.LPWStr)] StringBuilder path, int size, IntPtr found, uint flags);
        void GetIDList(out IntPtr list); void SetIDList(IntPtr list);
        void GetDescription([Out, MarshalAs(UnmanagedType.LPWStr)] StringBuilder text, int size);
        void SetDescription([MarshalAs(UnmanagedType.LPWStr)] string text);
        void GetWorkingDirectory([Out, MarshalAs(UnmanagedType.LPWStr)] StringBuilder path, int size);
        void SetWorkingDirectory([MarshalAs(UnmanagedType.LPWStr)] string path);
        void GetArguments([Out, MarshalAs(UnmanagedType.LPWStr)] StringBuilder text, int size);
        void SetArguments([MarshalAs(UnmanagedType.LPWStr)] string text);
        void GetHotkey(out short key); void SetHotkey(short key);
        void GetShowCmd(out int command); void SetShowCmd(int command);
        void GetIconLocation([Out, MarshalAs(UnmanagedType.LPWStr)] StringBuilder path, int size, out int index);
        void SetIconLocation([MarshalAs(UnmanagedType.LPWStr)] string path, int index);
        void SetRelativePath([MarshalAs(UnmanagedType.LPWStr)] string path, uint reserved);
        void Resolve(IntPtr window, uint flags);
        void SetPath([MarshalAs(UnmanagedType.LPWStr)] string path);
    }

    /// <summary>
    /// Handed to COM by reference, so the layout has to match: 16 bytes of format and 4 of id.
    /// </summary>
    [StructLayout(LayoutKind.Sequential, Pack = 4)]
    struct PropertyKey { public Guid Format; public uint Id; }

    /// <summary>
    /// Four short fields fill 8 bytes, then come two of pointer size: 24 bytes in a 64-bit process,
    /// 16 in a 32-bit one. `More` is not set here but keeps the size right.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    struct PropertyValue { public ushort Type; public ushort R1; public ushort R2; public ushort R3; public IntPtr Value; public IntPtr More; }

    [ComImport, Guid("886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IPropertyStore
    {
        void GetCount(out uint count); void GetAt(uint at, out PropertyKey key);
        void GetValue(ref PropertyKey key, out PropertyValue value);
        void SetValue(ref PropertyKey key, ref PropertyValue value);
        void Commit();
    }

    /// <summary>
    /// Says that `Value` points to UTF-16 text with a zero at its end.
    /// </summary>
    const ushort TextValue = 31;

    /// <summary>
    /// Gives the target stored in a shortcut. Failing COM calls come out as exceptions, so a file
    /// that can't be loaded throws instead of giving empty text.
    /// </summary>
    public static string Target(string path)
    {
        var link = (IShellLink)new ShellLink();
        ((IPersistFile)link).Load(path, 0);
        var target = new StringBuilder(1024);
        link.GetPath(target, target.Capacity, IntPtr.Zero, 0);
        return target.ToString();
    }

    /// <summary>
    /// Starts from an empty link and never loads the file at `path`, so nothing of an earlier
    /// shortcut there is carried over. Empty text for `icon` or `id` leaves that part unset.
    /// </summary>
    public static void Write(string path, string target, string arguments, string folder, string icon, int index, string id, string description)
    {
        var link = (IShellLink)new ShellLink();
        link.SetPath(target);
        link.SetArguments(arguments);
        link.SetWorkingDirectory(folder);
        link.SetDescription(description);
        if (icon != "") link.SetIconLocation(icon, index);
        if (id != "")
        {
            // Format and number together name the property that holds the id.
            var key = new PropertyKey { Format = new Guid("9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3"), Id = 5 };
            var value = new PropertyValue { Type = TextValue, Value = Marshal.StringToCoTaskMemUni(id) };
            var store = (IPropertyStore)link;
            // The id has to be set and committed before the link is saved below, or the file would
            // be written without it.
            store.SetValue(ref key, ref value);
            store.Commit();
            // The text was allocated by this method, which therefore frees it, once the store has
            // committed.
            Marshal.FreeCoTaskMem(value.Value);
        }
        ((IPersistFile)link).Save(path, true);
    }
}
