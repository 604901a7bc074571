/*
 * Answers requests from the client and tells it what happens on the system, one JSON message per
 * line. Run reads the input on the main thread and hands each line to a second thread, where the
 * hidden Host window has its message loop. There Answer unpacks the line, Call chooses the work by
 * name, and the result or the error goes back with the request's id. Events leave by the same
 * output without an id. Request reads the fields of a message, and Question is the box for
 * messages and short texts. Tray icons and the current notice are the state kept between requests.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Drawing;
using System.Drawing.Imaging;
using System.IO;
using System.Linq;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;
using System.Threading;
using System.Web.Script.Serialization;
using System.Windows.Forms;
using Microsoft.Win32;
using Values = System.Collections.Generic.Dictionary<string, object>;

// Compiled when the client starts, by the compiler that comes with the system: it knows C# 5 and nothing later.
namespace Korvane
{
    /// A window that nobody sees. The system tells it keys, and all requests run on its thread.
    public sealed class Host : Form
    {
        /// <summary>
        /// Also serves as the lock in Write, so that lines written from different threads cannot
        /// mix.
        /// </summary>
        readonly TextWriter output;
        /// <summary>
        /// The serializer's usual limit is about two million characters, which a picture in base64
        /// can pass.
        /// </summary>
        readonly JavaScriptSerializer json = new JavaScriptSerializer { MaxJsonLength = int.MaxValue };
        /// <summary>
        /// By the id that the client chose, which also goes back with clicks.
        /// </summary>
        readonly Dictionary<int, NotifyIcon> trays = new Dictionary<int, NotifyIcon>();
        /// The notice on the screen. The system shows one at a time.
        int notice;
        /// <summary>
        /// Either borrowed from one of the trays or made for notices alone. It stays the same from
        /// one notice to the next until its tray is removed.
        /// </summary>
        NotifyIcon noticeIcon;
        /// <summary>
        /// When the current notice was shown, in UTC, so that a change of the clock for summer does
        /// not disturb the comparison.
        /// </summary>
        DateTime noticeCame;

        Host(TextWriter output)
        {
            this.output = output;
            // A form that is not shown gets no handle by itself. BeginInvoke and RegisterHotKey
            // need one, and the thread that makes it here is the one on which requests will run.
            CreateHandle();
            SystemEvents.DisplaySettingsChanged += delegate { Tell("displays", null); };
            SystemEvents.UserPreferenceChanged += (sender, change) =>
            {
                // Work areas can change while the resolution stays the same. The event carries no
                // data: the new layout has to be asked for with "displays".
                if (change.Category == UserPreferenceCategory.Desktop) Tell("displays", null);
            };
            SystemEvents.SessionEnding += delegate { Tell("power", "shutdown"); };
            SystemEvents.SessionSwitch += (sender, change) =>
            {
                if (change.Reason == SessionSwitchReason.SessionLock) Tell("power", "lock");
                if (change.Reason == SessionSwitchReason.SessionUnlock) Tell("power", "unlock");
            };
            SystemEvents.PowerModeChanged += (sender, change) =>
            {
                if (change.Mode == PowerModes.Suspend) Tell("power", "suspend");
                if (change.Mode == PowerModes.Resume) Tell("power", "resume");
                // Says only that something about the supply has changed; "isOnBattery" gives the
                // state.
                if (change.Mode == PowerModes.StatusChange) Tell("supply", null);
            };
        }

        protected override void SetVisibleCore(bool value)
        {
            // Passes false whatever was asked, so that neither Show nor Visible can bring the
            // window up. The handle exists all the same, since the constructor makes it.
            base.SetVisibleCore(false);
        }

        /// Ends with the input.
        public static void Run(TextReader input)
        {
            // No byte order mark, which would stand before the first JSON message, and a flush
            // after each write, since an answer left in the buffer would keep the client waiting.
            var output = new StreamWriter(Console.OpenStandardOutput(), new UTF8Encoding(false)) { AutoFlush = true };
            Host host = null;
            // Set once the host exists on its own thread.
            var ready = new ManualResetEvent(false);
            // The order counts: a window takes the awareness of its thread when it is made, and
            // visual styles have to be on before the first control. A system without the awareness
            // function throws on the call, and the host then goes on without it.
            var thread = new Thread(() =>
            {
                // Places are told in pixels, whatever the scale of their display.
                try { SetThreadDpiAwarenessContext(new IntPtr(-4)); }
                catch (EntryPointNotFoundException) { }
                catch (DllNotFoundException) { }
                Application.EnableVisualStyles();
                host = new Host(output);
                ready.Set();
                Application.Run();
            });
            // The clipboard and the file dialogs work only from a single-threaded apartment.
            thread.SetApartmentState(ApartmentState.STA);
            thread.IsBackground = true;
            thread.Start();
            // Until then the variable is null, and the first line could not be handed over.
            ready.WaitOne();
            // Blocks here while the other thread works, so a slow request does not stop the
            // reading. A null line means that the client has closed the stream.
            for (var line = input.ReadLine(); line != null; line = input.ReadLine())
            {
                // The loop has one variable for all its rounds. Without this copy, an action that
                // runs late would see a later line or null.
                var request = line;
                host.BeginInvoke(new Action(() => host.Answer(request)));
            }
            // Unlike BeginInvoke this waits, so the icons are gone before the process ends.
            // Otherwise they could stay in the taskbar as dead pictures until the mouse passes
            // over them.
            host.Invoke(new Action(host.RemoveIcons));
            Environment.Exit(0);
        }

        void RemoveIcons()
        {
            foreach (var tray in trays.Values) tray.Dispose();
            if (noticeIcon != null) noticeIcon.Dispose();
        }

        void Write(object message)
        {
            // The serializer escapes line breaks within texts, so one message stays one line, and
            // the reader can part messages at line ends.
            var line = json.Serialize(message);
            lock (output) output.WriteLine(line);
        }

        /// The system lets only the program that was pressed bring a window forward, unless that one passes it on.
        void TellPress(string name, Values data)
        {
            const int anyProgram = -1;
            // Comes before the event, because the client may try to raise its window as soon as it
            // reads the line.
            AllowSetForegroundWindow(anyProgram);
            Tell(name, data);
        }

        void Tell(string name, object data)
        {
            // The key "event" sets these lines apart from answers, which have an "id" instead.
            Write(new Values { { "event", name }, { "data", data } });
        }

        void Answer(string line)
        {
            // For example, {"id":7,"call":"idleTime","request":{}} is answered with
            // {"id":7,"result":12} after twelve idle seconds. An exception within Call becomes
            // "error" with its message, and the loop lives on.
            var message = json.Deserialize<Values>(line);
            var answer = new Values { { "id", message["id"] } };
            try { answer["result"] = Call((string)message["call"], new Request((Values)message["request"])); }
            catch (Exception error) { answer["error"] = error.Message; }
            Write(answer);
        }

        object Call(string name, Request request)
        {
            // Dialogs run a message loop of their own while they are open, so later requests are
            // served meanwhile and their answers can leave first. The client must match answers by
            // id and not by order. Calls without a result answer null, which still tells that they
            // are done.
            switch (name)
            {
                case "displays": return Screen.AllScreens.Select(Describe).ToArray();
                case "cursor": return Place(Cursor.Position);
                case "setTray": SetTray(request); return null;
                case "removeTray": RemoveTray(request.Number("id")); return null;
                case "showNotice": ShowNotice(request); return null;
                case "closeNotice": CloseNotice(request.Number("id")); return null;
                case "readClipboard": return ReadClipboard(request.Text("form"));
                case "writeClipboard": WriteClipboard(request); return null;
                // False when the system refuses, as it does for a combination that another program
                // holds. The id given here comes back in WndProc when the key is pressed.
                case "registerKey":
                    return RegisterHotKey(Handle, request.Number("id"), request.Number("modifiers"), request.Number("code"));
                case "unregisterKey": UnregisterHotKey(Handle, request.Number("id")); return null;
                case "idleTime": return IdleSeconds();
                case "keepAwake":
                    // Each call replaces the wishes of the one before: screen alone gives
                    // 0x80000002, and with neither only the high bit is left, which ends them. The
                    // state belongs to the calling thread, so it must be set on one that lasts, as
                    // the host's does.
                    SetThreadExecutionState(0x80000000 | (request.Is("screen") ? 2u : 0) | (request.Is("system") ? 1u : 0));
                    return null;
                // An unknown state of the supply counts as not on battery.
                case "isOnBattery": return SystemInformation.PowerStatus.PowerLineStatus == PowerLineStatus.Offline;
                case "windows": return WindowsOf(request.Number("parent"));
                case "changeWindow": ChangeWindow(request); return null;
                // The dialog for folders reads neither "filter" nor "multiple".
                case "openFiles": return request.Is("folders") ? OpenFolder(request) : OpenFiles(request);
                case "saveFile": return SaveFile(request);
                case "ask": using (var box = new Question(request)) return box.Ask();
                case "askText": using (var box = new Question(request)) return box.AskText();
                // Bound to the Windows account: what is protected here can be opened by the same
                // user, and "unprotect" fails for another. No extra entropy is given, so both
                // calls must keep passing null.
                case "protect":
                    return Convert.ToBase64String(
                        ProtectedData.Protect(request.Bytes("data"), null, DataProtectionScope.CurrentUser));
                case "unprotect":
                    return Convert.ToBase64String(
                        ProtectedData.Unprotect(request.Bytes("data"), null, DataProtectionScope.CurrentUser));
                case "folders": return Folders();
                case "readRegistry": return ReadRegistry(request);
                case "writeRegistry": WriteRegistry(request); return null;
                // The shell finds out what the target is, so an address, a document or a program
                // will do. Nothing waits for what was started, and an existing process may take
                // the target over, in which case there is no object to dispose.
                case "start":
                    using (Process.Start(new ProcessStartInfo(request.Text("target"), request.Text("words")) { UseShellExecute = true }))
                        return null;
                case "moveToTrash": MoveToTrash(request.Text("path")); return null;
                // Processes that cannot be read are left out. The answer can therefore be shorter
                // than the list, and each entry carries its own pid.
                case "usage": return request.List("pids").Select(pid => Usage((int)pid)).Where(usage => usage != null).ToArray();
                default: throw new NotSupportedException("the host knows no " + name);
            }
        }

        protected override void WndProc(ref Message message)
        {
            const int keyPressed = 0x312;
            // WParam holds the id under which the key was registered.
            if (message.Msg == keyPressed) Tell("key", message.WParam.ToInt32());
            base.WndProc(ref message);
        }

        // Displays

        static Values Place(Point point)
        {
            return new Values { { "x", point.X }, { "y", point.Y } };
        }

        static Values Area(Rectangle area)
        {
            return new Values { { "x", area.X }, { "y", area.Y }, { "width", area.Width }, { "height", area.Height } };
        }

        static Values Describe(Screen screen)
        {
            // The fields are those of PixelDisplay on the client's side, which layoutOf reads by
            // name. Areas are in pixels, and the scale is what turns them into points.
            return new Values
            {
                { "bounds", Area(screen.Bounds) },
                { "workArea", Area(screen.WorkingArea) },
                { "scale", ScaleOf(screen) },
                { "primary", screen.Primary },
            };
        }

        static double ScaleOf(Screen screen)
        {
            try
            {
                // With this the system names the closest display even if the point lies on none,
                // so there is a monitor to ask in any case.
                const int nearest = 2;
                uint across, down;
                var corner = new NativePoint { X = screen.Bounds.X, Y = screen.Bounds.Y };
                // 96 dots per inch is a scale of 1, so 144 gives 1.5. The call returns 0 on
                // success; after a failure, or where the system lacks the function, 1 is assumed.
                return GetDpiForMonitor(MonitorFromPoint(corner, nearest), 0, out across, out down) == 0 ? across / 96.0 : 1;
            }
            catch (DllNotFoundException) { return 1; }
            catch (EntryPointNotFoundException) { return 1; }
        }

        // Icons and notices

        void SetTray(Request request)
        {
            // Makes the icon at the first request with this id and later changes only what is
            // sent: a request with id and tooltip leaves picture and menu alone.
            var id = request.Number("id");
            NotifyIcon tray;
            if (!trays.TryGetValue(id, out tray))
            {
                trays[id] = tray = new NotifyIcon();
                // Attached only when the icon is made. Outside this branch each update would add
                // another handler, and one click would be told several times.
                tray.MouseClick += (sender, click) =>
                    TellClick(id, click.Button == MouseButtons.Right ? "rightClick" : "click");
                tray.MouseDoubleClick += delegate { TellClick(id, "doubleClick"); };
            }
            if (request.Has("icon"))
            {
                // Kept until the new one is in place, since the tray still shows it.
                var before = tray.Icon;
                using (var picture = new Bitmap(new MemoryStream(request.Bytes("icon"))))
                    tray.Icon = Icon.FromHandle(picture.GetHicon());
                // Icon.FromHandle does not own its handle, so disposing the Icon would not free
                // it. Without this each change of picture would leave a handle behind.
                if (before != null) DestroyIcon(before.Handle);
            }
            // The system takes no longer text.
            if (request.Has("tooltip")) tray.Text = Shorten(request.Text("tooltip"), 63);
            if (request.Has("menu"))
            {
                // A menu is sent whole and replaces the one before; entries are not merged.
                var menu = new ContextMenuStrip();
                menu.Items.AddRange(request.List("menu").Select(item => MenuItemOf(id, new Request((Values)item))).ToArray());
                tray.ContextMenuStrip = menu;
            }
            // Comes last, so that a new icon appears with its picture, text and menu already set.
            tray.Visible = true;
        }

        static string Shorten(string text, int length)
        {
            return text.Length <= length ? text : text.Substring(0, length);
        }

        void TellClick(int id, string what)
        {
            // The mouse events of a NotifyIcon carry no position, so the cursor is asked.
            var place = Cursor.Position;
            TellPress("tray", new Values { { "id", id }, { "what", what }, { "x", place.X }, { "y", place.Y } });
        }

        ToolStripItem MenuItemOf(int tray, Request item)
        {
            if (item.Text("type") == "separator") return new ToolStripSeparator();
            // A single "&" would vanish and underline the next letter: "Save & quit" has to be
            // given as "Save && quit". A missing "checked" means no, while a missing "enabled"
            // means yes.
            var made = new ToolStripMenuItem(item.Text("label").Replace("&", "&&"))
            {
                Checked = item.Is("checked"),
                Enabled = !item.Has("enabled") || item.Is("enabled"),
                ShortcutKeyDisplayString = item.Text("key"),
            };
            // An entry with a submenu only opens it and reports no click, even if it has an id.
            // The entries below are made by the same method, to any depth, and report the same
            // tray.
            if (item.Has("submenu"))
                made.DropDownItems.AddRange(item.List("submenu").Select(each => MenuItemOf(tray, new Request((Values)each))).ToArray());
            else if (item.Has("id"))
                made.Click += delegate { TellPress("menu", new Values { { "id", tray }, { "item", item.Text("id") } }); };
            return made;
        }

        void RemoveTray(int id)
        {
            // An id that is unknown or already removed is passed over without an error.
            if (!trays.ContainsKey(id)) return;
            // The notice may hang on this icon. It is told as closed first, and with the reference
            // gone ShowNotice will choose another icon instead of using a disposed one.
            if (noticeIcon == trays[id]) { EndNotice(); noticeIcon = null; }
            trays[id].Dispose();
            trays.Remove(id);
        }

        void ShowNotice(Request request)
        {
            // The notice before is told as closed while its id is still known; below it is
            // overwritten.
            EndNotice();
            // The icon is chosen and its handlers attached once. Later notices reuse both, so
            // their handlers must read the current id from the field.
            if (noticeIcon == null)
            {
                // Borrows a tray of the client if there is one, so that no second icon appears
                // beside it.
                noticeIcon = trays.Values.FirstOrDefault() ?? new NotifyIcon { Icon = SystemIcons.Information, Visible = true };
                noticeIcon.BalloonTipClicked += delegate
                {
                    // A click is told first and the end after it. EndNotice then sets the id to 0,
                    // so a closing event that follows tells nothing more.
                    if (notice != 0) TellPress("notice", new Values { { "id", notice }, { "what", "click" } });
                    EndNotice();
                };
                noticeIcon.BalloonTipClosed += delegate
                {
                    // So soon it is the end of the one before, whose place this one has taken.
                    if (DateTime.UtcNow - noticeCame > TimeSpan.FromSeconds(1)) EndNotice();
                };
            }
            notice = request.Number("id");
            // Set before the notice is shown. If notice 2 replaces notice 1, the late closing
            // event of 1 arrives within a second of this time and is ignored; otherwise 2 would be
            // told as closed while it is on the screen.
            noticeCame = DateTime.UtcNow;
            // The system refuses an empty text.
            var body = request.Text("body");
            // The system's fields hold 64 and 256 characters with the final zero, hence 63 and
            // 255.
            noticeIcon.ShowBalloonTip(5000, Shorten(request.Text("title"), 63), body == "" ? " " : Shorten(body, 255), ToolTipIcon.None);
        }

        void EndNotice()
        {
            // 0 means that there is no notice, so a second call tells nothing. For the same reason
            // a notice cannot use 0 as its id.
            if (notice != 0) Tell("notice", new Values { { "id", notice }, { "what", "closed" } });
            notice = 0;
        }

        void CloseNotice(int id)
        {
            // The client may ask for a notice that has just ended or been replaced, and that must
            // not close its successor. Past this line the id is not 0, which means that ShowNotice
            // has set the icon.
            if (id != notice || id == 0) return;
            EndNotice();
            // With its icon it goes away.
            noticeIcon.Visible = false;
            // The icon has to return, since it may be the client's own tray.
            noticeIcon.Visible = true;
        }

        // Clipboard

        static object ReadClipboard(string form)
        {
            // Gives null where the wanted form is missing. Html comes with the header of the
            // Windows format, which the client takes off, and any form not named below is read as
            // a picture.
            var data = Clipboard.GetDataObject();
            if (data == null) return null;
            if (form == "text") return data.GetData(DataFormats.UnicodeText);
            if (form == "html") return data.GetData(DataFormats.Html);
            if (form == "files") return data.GetData(DataFormats.FileDrop);
            // Tried before the bitmap, because PNG keeps transparency that bitmaps on the
            // clipboard often lose.
            var file = data.GetData("PNG") as Stream;
            if (file == null)
            {
                var picture = Clipboard.GetImage();
                if (picture == null) return null;
                file = new MemoryStream();
                using (picture) picture.Save(file, ImageFormat.Png);
            }
            var bytes = new MemoryStream();
            // After Save the stream stands at its end, and CopyTo would copy nothing from there.
            file.Position = 0;
            file.CopyTo(bytes);
            return Convert.ToBase64String(bytes.ToArray());
        }

        static void WriteClipboard(Request request)
        {
            // One object carries all the forms sent, and the program that pastes picks the one it
            // understands.
            var data = new DataObject();
            if (request.Has("text")) data.SetData(DataFormats.UnicodeText, request.Text("text"));
            if (request.Has("html")) data.SetData(DataFormats.Html, request.Text("html"));
            if (request.Has("files")) data.SetData(DataFormats.FileDrop, request.List("files").Cast<string>().ToArray());
            if (request.Has("image"))
            {
                var file = new MemoryStream(request.Bytes("image"));
                // Stored as a stream, so its bytes go to the clipboard as they are, and
                // ReadClipboard finds them under the same name.
                data.SetData("PNG", false, file);
                // Many programs take pixels alone.
                data.SetData(DataFormats.Bitmap, new Bitmap(new MemoryStream(request.Bytes("image"))));
            }
            // A request without any form empties the clipboard. Otherwise the data is left there
            // even after the host ends, and a busy clipboard is tried ten times, 50 milliseconds
            // apart, so for about half a second.
            if (data.GetFormats().Length == 0) Clipboard.Clear();
            // Another program may hold the clipboard for a moment.
            else Clipboard.SetDataObject(data, true, 10, 50);
        }

        // Dialogs

        /// Dialogs lie above the client's windows, which belong to another program.
        static T Above<T>(Func<IWin32Window, T> show)
        {
            // An owned window lies above its owner, so a topmost owner lifts the dialog too. It is
            // one pixel wide, fully transparent and absent from the taskbar, and it goes when the
            // dialog returns.
            using (var owner = new Form { TopMost = true, ShowInTaskbar = false, StartPosition = FormStartPosition.CenterScreen, Size = new Size(1, 1), Opacity = 0 })
            {
                owner.Show();
                owner.Activate();
                return show(owner);
            }
        }

        static void Prepare(FileDialog dialog, Request request)
        {
            // Fields that were not sent become empty texts, which leave the choice to the dialog.
            // The filter must consist of pairs as filterOf builds them; for a malformed one the
            // property throws, and the client gets the error.
            dialog.Title = request.Text("title");
            dialog.Filter = request.Text("filter");
            dialog.InitialDirectory = request.Text("folder");
            dialog.FileName = request.Text("name");
        }

        static string[] OpenFiles(Request request)
        {
            using (var dialog = new OpenFileDialog { Multiselect = request.Is("multiple") })
            {
                Prepare(dialog, request);
                // Cancelling gives an empty list, not null or an error.
                return Above(owner => dialog.ShowDialog(owner)) == DialogResult.OK ? dialog.FileNames : new string[0];
            }
        }

        static string[] OpenFolder(Request request)
        {
            // This dialog has no title to set, so the text stands above the tree of folders. At
            // most one folder comes back, in a list like that of OpenFiles.
            using (var dialog = new FolderBrowserDialog { Description = request.Text("title"), SelectedPath = request.Text("folder") })
                return Above(owner => dialog.ShowDialog(owner)) == DialogResult.OK ? new[] { dialog.SelectedPath } : new string[0];
        }

        static string SaveFile(Request request)
        {
            // The system asks before an existing file is chosen. Nothing is written here: the
            // answer is the path, or an empty text after cancelling.
            using (var dialog = new SaveFileDialog { OverwritePrompt = true })
            {
                Prepare(dialog, request);
                return Above(owner => dialog.ShowDialog(owner)) == DialogResult.OK ? dialog.FileName : "";
            }
        }

        // The browser's windows

        static int[] WindowsOf(int parent)
        {
            // Finds the visible top-level windows of processes that were started directly by the
            // given one. A window that ChangeWindow has hidden is therefore missing until it is
            // shown again.
            var found = new List<int>();
            EnumWindows((window, nothing) =>
            {
                var name = new StringBuilder(64);
                GetClassName(window, name, name.Capacity);
                // The cheap tests come first, because BelongsTo has to open a process for each
                // window that reaches it.
                if (IsWindowVisible(window) && name.ToString() == "Chrome_WidgetWin_1" && BelongsTo(window, parent))
                    found.Add(window.ToInt32());
                // Goes on to the next window; false would end the search.
                return true;
            }, IntPtr.Zero);
            return found.ToArray();
        }

        static bool BelongsTo(IntPtr window, int parent)
        {
            // The window's process is compared by its parent, not by its own id. Windows and
            // processes can go away during the search, and some processes may not be opened: each
            // of these cases counts as not belonging.
            int owner;
            GetWindowThreadProcessId(window, out owner);
            try { using (var process = Process.GetProcessById(owner)) return ParentOf(process) == parent; }
            catch (ArgumentException) { return false; }
            catch (InvalidOperationException) { return false; }
            catch (System.ComponentModel.Win32Exception) { return false; }
        }

        static void ChangeWindow(Request request)
        {
            const int hide = 0, showWithoutFocus = 8;
            const int style = -20, toolWindow = 0x80, ownButton = 0x40000, layered = 0x80000;
            // Each step below runs only if its field was sent, so a request can change one thing
            // and leave the rest.
            var window = new IntPtr(request.Number("window"));
            if (request.Has("hidden")) ShowWindow(window, request.Is("hidden") ? hide : showWithoutFocus);
            if (request.Has("top"))
            {
                // Keeps position and size, so the zeros in the call are ignored, and does not give
                // the window the focus.
                const uint samePlace = 1 | 2 | 0x10;
                SetWindowPos(window, new IntPtr(request.Is("top") ? -1 : -2), 0, 0, 0, 0, samePlace);
            }
            if (request.Has("taskbar"))
            {
                // The taskbar looks at a window when it comes.
                var wasVisible = IsWindowVisible(window);
                // Hidden first and shown again after the change, but only if it was visible: a
                // hidden window must not appear because of its button.
                if (wasVisible) ShowWindow(window, hide);
                // Both bits are cleared before one is set, so a window does not end up with the
                // two at once, and its other style bits stay as they were.
                var others = GetWindowLong(window, style) & ~toolWindow & ~ownButton;
                SetWindowLong(window, style, others | (request.Is("taskbar") ? ownButton : toolWindow));
                if (wasVisible) ShowWindow(window, showWithoutFocus);
            }
            if (request.Has("opacity"))
            {
                const int byOpacity = 2;
                // Must come before the next call, which works only on windows with this style.
                SetWindowLong(window, style, GetWindowLong(window, style) | layered);
                // Expects a fraction from 0 to 1: 0.5 gives 127.5, which is rounded to 128 of 255.
                SetLayeredWindowAttributes(window, 0, (byte)Math.Round(request.Fraction("opacity") * 255), byOpacity);
            }
            // While disabled, the window takes neither mouse nor keyboard, as behind a modal
            // dialog.
            if (request.Has("enabled")) EnableWindow(window, request.Is("enabled"));
            if (request.Has("attention"))
            {
                // Flashing goes on until the window comes to the front; 0 ends it earlier.
                const uint untilFocused = 3 | 12;
                var flash = new Flash { Window = window, How = request.Is("attention") ? untilFocused : 0 };
                // The system reads the size to know the structure, so it has to be set before the
                // call.
                flash.Size = (uint)Marshal.SizeOf(flash);
                FlashWindowEx(ref flash);
            }
            if (request.Has("parent")) SetWindowLongPtr(window, -8, new IntPtr(request.Number("parent")));
        }

        // User, files and processes

        static int IdleSeconds()
        {
            // The system fills the structure only if its size is given.
            var input = new LastInput { Size = (uint)Marshal.SizeOf(typeof(LastInput)) };
            GetLastInputInfo(ref input);
            // The tick count starts again at 0 after about 49.7 days. Unsigned subtraction stays
            // right across that: from 4294967000 to 704 it gives 1000 milliseconds, so 1 second.
            return (int)(unchecked((uint)Environment.TickCount - input.Time) / 1000);
        }

        static Values Folders()
        {
            // .NET Framework has no special folder for downloads, so the registry is asked. If
            // nothing is found the text is empty, and the client falls back to its own answer.
            const string folders = @"HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders";
            return new Values
            {
                { "downloads", Registry.GetValue(folders, "{374DE290-123F-4565-9164-39C4925E467B}", null) as string ?? "" },
                { "desktop", Environment.GetFolderPath(Environment.SpecialFolder.DesktopDirectory) },
                { "documents", Environment.GetFolderPath(Environment.SpecialFolder.MyDocuments) },
            };
        }

        static string ReadRegistry(Request request)
        {
            // The user's part of the registry is read unless "ofMachine" is set.
            var root = request.Is("ofMachine") ? Registry.LocalMachine : Registry.CurrentUser;
            using (var key = root.OpenSubKey(request.Text("key")))
            {
                // Null stands for a missing key and for a missing value alike. Numbers come back
                // as text, so a stored 0 is "0".
                var value = key == null ? null : key.GetValue(request.Text("name"));
                return value == null ? null : value.ToString();
            }
        }

        static void WriteRegistry(Request request)
        {
            // Writes only below the current user, which needs no administrator. The key is made if
            // it is missing, even when a value is then to be deleted.
            using (var key = Registry.CurrentUser.CreateSubKey(request.Text("key")))
            {
                // Without "value" the entry is removed, and it is no error if there was none. So
                // the client switches a setting off by leaving the value out.
                if (request.Has("value")) key.SetValue(request.Text("name"), request.Text("value"));
                else key.DeleteValue(request.Text("name"), false);
            }
        }

        static void MoveToTrash(string path)
        {
            // Asks for no confirmation but lets the system show its errors.
            const Microsoft.VisualBasic.FileIO.UIOption quiet = Microsoft.VisualBasic.FileIO.UIOption.OnlyErrorDialogs;
            const Microsoft.VisualBasic.FileIO.RecycleOption recycle = Microsoft.VisualBasic.FileIO.RecycleOption.SendToRecycleBin;
            // Files and folders need different calls. A path that is neither goes to DeleteFile,
            // which throws, and the client learns of it.
            if (Directory.Exists(path)) Microsoft.VisualBasic.FileIO.FileSystem.DeleteDirectory(path, quiet, recycle);
            else Microsoft.VisualBasic.FileIO.FileSystem.DeleteFile(path, quiet, recycle);
        }

        /// Nothing for a process that is gone, or that another user runs.
        static Values Usage(int pid)
        {
            try
            {
                // Both times are in milliseconds, so 3000 of cpuTime in 60000 elapsed is an
                // average load of 5 percent. Shared memory is an estimate: private memory can
                // exceed the working set when parts are paged out, and 50 less 80 is then told as
                // 0. A process may also end between two of these reads, hence the catches around
                // them.
                using (var process = Process.GetProcessById(pid))
                    return new Values
                    {
                        { "pid", pid },
                        { "parent", ParentOf(process) },
                        { "title", process.ProcessName },
                        { "cpuTime", process.TotalProcessorTime.TotalMilliseconds },
                        { "elapsed", (DateTime.Now - process.StartTime).TotalMilliseconds },
                        { "physicalMemory", process.WorkingSet64 },
                        { "peakMemory", process.PeakWorkingSet64 },
                        { "privateMemory", process.PrivateMemorySize64 },
                        { "sharedMemory", Math.Max(0, process.WorkingSet64 - process.PrivateMemorySize64) },
                        { "virtualMemory", process.VirtualMemorySize64 },
                    };
            }
            catch (ArgumentException) { return null; }
            catch (InvalidOperationException) { return null; }
            catch (System.ComponentModel.Win32Exception) { return null; }
        }

        static int ParentOf(Process process)
        {
            // Process does not tell its parent in .NET Framework. Opening the handle can throw,
            // which both callers catch; if only the query fails, the structure stays empty and the
            // parent is 0.
            var about = new ProcessBasics();
            int length;
            NtQueryInformationProcess(process.Handle, 0, ref about, Marshal.SizeOf(about), out length);
            return about.Parent.ToInt32();
        }

        // What the system offers to native programs alone.

        struct NativePoint { public int X; public int Y; }
        /// <summary>
        /// The order and types of the fields in these structures follow the native ones, since the
        /// system writes by position. The names are free.
        /// </summary>
        struct LastInput { public uint Size; public uint Time; }
        /// <summary>
        /// Only Parent is read; the fields before it keep it at its place.
        /// </summary>
        struct ProcessBasics { public IntPtr ExitStatus, Environment, Affinity, Priority, Id, Parent; }

        struct Flash { public uint Size; public IntPtr Window; public uint How, Count, Pause; }
        /// <summary>
        /// EnumWindows calls this before it returns, so the lambda passed to it need not be kept
        /// alive afterwards.
        /// </summary>
        delegate bool LookAt(IntPtr window, IntPtr nothing);

        [DllImport("user32.dll")] static extern bool EnumWindows(LookAt look, IntPtr nothing);
        /// <summary>
        /// The length counts the final zero, and a longer name is cut.
        /// </summary>
        [DllImport("user32.dll", CharSet = CharSet.Unicode)] static extern int GetClassName(IntPtr window, StringBuilder name, int length);
        /// <summary>
        /// The return value is the thread; the process comes through the second parameter.
        /// </summary>
        [DllImport("user32.dll")] static extern int GetWindowThreadProcessId(IntPtr window, out int process);
        [DllImport("user32.dll")] static extern bool IsWindowVisible(IntPtr window);
        [DllImport("user32.dll")] static extern bool ShowWindow(IntPtr window, int how);
        [DllImport("user32.dll")] static extern bool AllowSetForegroundWindow(int process);
        [DllImport("user32.dll")] static extern bool SetWindowPos(IntPtr window, IntPtr after, int x, int y, int width, int height, uint how);
        [DllImport("user32.dll")] static extern int GetWindowLong(IntPtr window, int what);
        [DllImport("user32.dll")] static extern int SetWindowLong(IntPtr window, int what, int value);
        [DllImport("user32.dll")] static extern IntPtr SetWindowLongPtr(IntPtr window, int what, IntPtr value);
        [DllImport("user32.dll")] static extern bool SetLayeredWindowAttributes(IntPtr window, uint colour, byte opacity, int how);
        [DllImport("user32.dll")] static extern bool EnableWindow(IntPtr window, bool on);
        [DllImport("user32.dll")] static extern bool FlashWindowEx(ref Flash flash);
        [DllImport("user32.dll")] static extern bool RegisterHotKey(IntPtr window, int id, int modifiers, int code);
        [DllImport("user32.dll")] static extern bool UnregisterHotKey(IntPtr window, int id);
        [DllImport("user32.dll")] static extern bool GetLastInputInfo(ref LastInput input);
        [DllImport("user32.dll")] static extern bool DestroyIcon(IntPtr icon);
        /// <summary>
        /// Functions are looked up at their first call, not when the host is compiled. That is why
        /// a system without this one throws where it is called and can be caught there.
        /// </summary>
        [DllImport("user32.dll")] static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);
        [DllImport("user32.dll")] static extern IntPtr MonitorFromPoint(NativePoint point, int whenNone);
        [DllImport("shcore.dll")] static extern int GetDpiForMonitor(IntPtr monitor, int kind, out uint across, out uint down);
        [DllImport("kernel32.dll")] static extern uint SetThreadExecutionState(uint state);
        [DllImport("ntdll.dll")] static extern int NtQueryInformationProcess(IntPtr process, int kind, ref ProcessBasics about, int size, out int length);
    }

    /// What stands in a request. What is missing is empty.
    public sealed class Request
    {
        readonly Values values;

        public Request(Values values)
        {
            this.values = values;
        }

        public bool Has(string name)
        {
            // A field sent as null counts as missing, here and in the readers that ask this first.
            return values.ContainsKey(name) && values[name] != null;
        }

        public string Text(string name)
        {
            // A value of another type is not converted: the cast throws, and the client gets an
            // error.
            return Has(name) ? (string)values[name] : "";
        }

        public int Number(string name)
        {
            // A missing field throws, unlike in Text and Is, while null gives 0. Optional numbers
            // have to be checked with Has first.
            return Convert.ToInt32(values[name]);
        }

        public double Fraction(string name)
        {
            // The serializer gives whole numbers as int and others as decimal, and Convert takes
            // both, so 1 and 0.5 will do.
            return Convert.ToDouble(values[name]);
        }

        public bool Is(string name)
        {
            return Has(name) && (bool)values[name];
        }

        public object[] List(string name)
        {
            // Accepts whichever kind of list the serializer has made. The list itself must be
            // there.
            return ((System.Collections.IEnumerable)values[name]).Cast<object>().ToArray();
        }

        public byte[] Bytes(string name)
        {
            return Convert.FromBase64String(Text(name));
        }
    }

    /// A message with buttons of its own.
    public sealed class Question : Form
    {
        /// <summary>
        /// The index of the button, or -1 as long as none was pressed. It stays -1 after Escape or
        /// the cross, and the client puts its choice for cancelling in its place.
        /// </summary>
        int pressed = -1;
        /// <summary>
        /// Exists in every box but is laid out only when the request has a "value".
        /// </summary>
        readonly TextBox field = new TextBox { Width = 460, Margin = new Padding(12, 0, 12, 12) };

        public Question(Request request)
        {
            Text = request.Text("title") == "" ? "Korvane" : request.Text("title");
            Font = SystemFonts.MessageBoxFont;
            FormBorderStyle = FormBorderStyle.FixedDialog;
            StartPosition = FormStartPosition.CenterScreen;
            MinimizeBox = MaximizeBox = false;
            TopMost = true;
            AutoSize = true;
            AutoSizeMode = AutoSizeMode.GrowAndShrink;

            // Wraps at 460 pixels; a height of 0 sets no limit. Without mnemonics an "&" in the
            // text is shown as it is.
            var message = new Label { Text = request.Text("text"), AutoSize = true, UseMnemonic = false, MaximumSize = new Size(460, 0), Margin = new Padding(12) };
            var picture = new PictureBox { Image = IconOf(request.Text("type")).ToBitmap(), SizeMode = PictureBoxSizeMode.AutoSize, Margin = new Padding(12) };
            var buttons = new FlowLayoutPanel { AutoSize = true, Anchor = AnchorStyles.Right, Margin = new Padding(8) };
            Button preset = null;
            var labels = request.List("buttons").Cast<string>().ToArray();
            for (var at = 0; at < labels.Length; at++)
            {
                // The handlers run after the loop, when its variable equals the number of labels.
                // The copy keeps the index that each button had.
                var index = at;
                var button = new Button { Text = labels[at].Replace("&", "&&"), AutoSize = true, MinimumSize = new Size(80, 26) };
                button.Click += delegate { pressed = index; Close(); };
                buttons.Controls.Add(button);
                // An index outside the labels leaves no button preset, and Enter then has none to
                // accept.
                if (at == request.Number("preset")) AcceptButton = preset = button;
            }
            var layout = new TableLayoutPanel { AutoSize = true, ColumnCount = 2, RowCount = 3 };
            layout.Controls.Add(picture, 0, 0);
            layout.Controls.Add(message, 1, 0);
            if (request.Has("value"))
            {
                field.Text = request.Text("value");
                // What is typed first replaces the suggestion.
                field.SelectAll();
                field.UseSystemPasswordChar = request.Is("isSecret");
                layout.Controls.Add(field, 1, 1);
            }
            layout.Controls.Add(buttons, 0, 2);
            // The buttons stand below picture and text alike. Without a field the row between
            // stays empty and takes no height.
            layout.SetColumnSpan(buttons, 2);
            Controls.Add(layout);
            // Enter is for the button that has the focus, whatever is to accept.
            ActiveControl = request.Has("value") ? (Control)field : preset;
        }

        static Icon IconOf(string type)
        {
            if (type == "error") return SystemIcons.Error;
            if (type == "warning") return SystemIcons.Warning;
            return type == "question" ? SystemIcons.Question : SystemIcons.Information;
        }

        protected override bool ProcessDialogKey(Keys key)
        {
            // No button is set for cancelling, so Escape is handled here: the box closes with
            // pressed still -1, and true stops the key from going further.
            if (key != Keys.Escape) return base.ProcessDialogKey(key);
            Close();
            return true;
        }

        public int Ask()
        {
            // Returns once the box is closed, whether by a button, by Escape or by the cross.
            ShowDialog();
            return pressed;
        }

        public Values AskText()
        {
            ShowDialog();
            // Closing a modal form only hides it, so the field can still be read. The text is told
            // after cancelling too, so the caller has to look at "pressed" first.
            return new Values { { "pressed", pressed }, { "text", field.Text } };
        }
    }
}
