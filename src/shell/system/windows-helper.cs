// The client's part of the Windows desktop that a browser cannot play: tray icon, notifications, global shortcuts and
// the taskbar button. It reads commands line by line, fields parted by tabs, and writes events the same way.
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Drawing;
using System.IO;
using System.Runtime.InteropServices;
using System.Threading;
using System.Windows.Forms;

public class TamberlynDesktop : Form
{
    [DllImport("user32.dll")] static extern bool RegisterHotKey(IntPtr window, int id, uint modifiers, uint key);
    [DllImport("user32.dll")] static extern bool UnregisterHotKey(IntPtr window, int id);
    [DllImport("user32.dll")] static extern bool FlashWindowEx(ref FlashInfo info);

    [StructLayout(LayoutKind.Sequential)]
    struct FlashInfo { public uint Size; public IntPtr Window; public uint Flags; public uint Count; public uint Timeout; }

    [ComImport, Guid("ea1afb91-9e28-4b86-90e9-9e9f8a5eefaf"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface ITaskbarList3
    {
        void HrInit(); void AddTab(IntPtr w); void DeleteTab(IntPtr w); void ActivateTab(IntPtr w); void SetActiveAlt(IntPtr w);
        void MarkFullscreenWindow(IntPtr w, bool on);
        void SetProgressValue(IntPtr w, ulong done, ulong total); void SetProgressState(IntPtr w, int state);
        void RegisterTab(IntPtr tab, IntPtr w); void UnregisterTab(IntPtr tab); void SetTabOrder(IntPtr tab, IntPtr before);
        void SetTabActive(IntPtr tab, IntPtr w, uint reserved);
        void ThumbBarAddButtons(IntPtr w, uint count, IntPtr buttons); void ThumbBarUpdateButtons(IntPtr w, uint count, IntPtr buttons);
        void ThumbBarSetImageList(IntPtr w, IntPtr images);
        void SetOverlayIcon(IntPtr w, IntPtr icon, [MarshalAs(UnmanagedType.LPWStr)] string description);
    }

    [ComImport, Guid("56fdf344-fd6d-11d0-958a-006097c9a090")]
    class TaskbarList { }

    const int HotKeyMessage = 0x0312;
    readonly NotifyIcon icon = new NotifyIcon();
    readonly HashSet<int> keys = new HashSet<int>();
    string shown = "";

    static void Tell(params object[] fields) { Console.Out.WriteLine(string.Join("\t", fields)); Console.Out.Flush(); }

    static IntPtr WindowOf(string process)
    {
        try { return Process.GetProcessById(int.Parse(process)).MainWindowHandle; } catch (ArgumentException) { return IntPtr.Zero; }
    }

    TamberlynDesktop()
    {
        icon.MouseUp += (sender, e) =>
        {
            var at = Cursor.Position;
            if (e.Button == MouseButtons.Left) Tell("click", at.X, at.Y, 0, 0);
        };
        icon.BalloonTipClicked += (sender, e) => Tell("opened", shown);
        var reader = new Thread(Read) { IsBackground = true };
        var window = Handle;
        reader.Start();
    }

    // The form only receives messages.
    protected override void SetVisibleCore(bool value) { base.SetVisibleCore(false); }

    protected override void WndProc(ref Message message)
    {
        if (message.Msg == HotKeyMessage) Tell("keys", message.WParam.ToInt32());
        base.WndProc(ref message);
    }

    void Read()
    {
        for (string line; (line = Console.In.ReadLine()) != null;)
        {
            var fields = line.Split('\t');
            Invoke(new Action(() => { try { Obey(fields); } catch (Exception error) { Tell("failed", fields[0], error.Message); } }));
        }
        // The client has ended.
        Invoke(new Action(() => { icon.Visible = false; Application.Exit(); }));
    }

    void Obey(string[] fields)
    {
        if (fields[0] == "icon")
        {
            icon.Visible = fields[1] != "";
            if (fields[1] == "") return;
            using (var picture = new Bitmap(fields[1])) icon.Icon = Icon.FromHandle(picture.GetHicon());
            icon.Text = fields[2].Length > 63 ? fields[2].Substring(0, 63) : fields[2];
            icon.Visible = true;
        }
        else if (fields[0] == "menu")
        {
            var menu = new ContextMenuStrip();
            for (var at = 1; at + 2 < fields.Length; at += 3)
            {
                var id = fields[at];
                if (fields[at + 2] == "-") { menu.Items.Add(new ToolStripSeparator()); continue; }
                var entry = new ToolStripMenuItem(fields[at + 2].Replace("&", "&&")) { Enabled = fields[at + 1] == "1" };
                entry.Click += (sender, e) => Tell("menu", id);
                menu.Items.Add(entry);
            }
            icon.ContextMenuStrip = menu;
        }
        else if (fields[0] == "notify")
        {
            shown = fields[1];
            icon.ShowBalloonTip(10000, fields[2], fields[3] == "" ? " " : fields[3], ToolTipIcon.None);
        }
        else if (fields[0] == "keys")
        {
            var id = int.Parse(fields[1]);
            if (RegisterHotKey(Handle, id, uint.Parse(fields[2]), uint.Parse(fields[3]))) keys.Add(id);
            else Tell("failed", "keys", "taken");
        }
        else if (fields[0] == "no-keys")
        {
            foreach (var id in keys) UnregisterHotKey(Handle, id);
            keys.Clear();
        }
        else if (fields[0] == "flash")
        {
            var info = new FlashInfo { Window = WindowOf(fields[1]), Flags = fields[2] == "1" ? 14u : 0u, Count = uint.MaxValue };
            info.Size = (uint)Marshal.SizeOf(info);
            FlashWindowEx(ref info);
        }
        else if (fields[0] == "badge")
        {
            var taskbar = (ITaskbarList3)new TaskbarList();
            taskbar.HrInit();
            // Rows of red, green, blue and alpha; no pixels clear the picture.
            var width = int.Parse(fields[2]);
            var pixels = Convert.FromBase64String(fields[3]);
            var picture = IntPtr.Zero;
            if (width > 0)
                using (var bitmap = new Bitmap(width, pixels.Length / 4 / width))
                {
                    for (var at = 0; at < pixels.Length; at += 4)
                        bitmap.SetPixel(at / 4 % width, at / 4 / width, Color.FromArgb(pixels[at + 3], pixels[at], pixels[at + 1], pixels[at + 2]));
                    picture = bitmap.GetHicon();
                }
            taskbar.SetOverlayIcon(WindowOf(fields[1]), picture, fields[4]);
        }
    }

    public static void Run()
    {
        Console.InputEncoding = Console.OutputEncoding = new System.Text.UTF8Encoding(false);
        Application.EnableVisualStyles();
        Application.Run(new TamberlynDesktop());
    }
}
