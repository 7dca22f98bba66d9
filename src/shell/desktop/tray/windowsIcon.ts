/**
 * Reads a line of JSON for each change of the icon, and prints one for each click. Runs in PowerShell, which compiles
 * it: its own scripts can't wait for a line and for clicks at the same time.
 */
export const WINDOWS_ICON = `$references = 'System.Windows.Forms', 'System.Drawing', 'System.Web.Extensions'
Add-Type -ReferencedAssemblies $references -TypeDefinition @'
using System;
using System.Collections.Generic;
using System.Drawing;
using System.IO;
using System.Text;
using System.Threading;
using System.Web.Script.Serialization;
using System.Windows.Forms;

public static class TrayIcon {
  static readonly JavaScriptSerializer Json = new JavaScriptSerializer();
  static readonly NotifyIcon Icon = new NotifyIcon();
  static readonly StreamWriter Output = new StreamWriter(Console.OpenStandardOutput(), new UTF8Encoding(false));
  static string picture;

  public static void Run() {
    Output.AutoFlush = true;
    Icon.MouseClick += (sender, e) => { if (e.Button == MouseButtons.Left) Output.WriteLine("{}"); };
    SynchronizationContext window = new WindowsFormsSynchronizationContext();
    Thread reader = new Thread(() => {
      StreamReader input = new StreamReader(Console.OpenStandardInput(), new UTF8Encoding(false));
      for (string line; (line = input.ReadLine()) != null;) {
        Dictionary<string, object> content = Json.Deserialize<Dictionary<string, object>>(line);
        window.Post(state => Show(content), null);
      }
      window.Post(state => { Icon.Visible = false; Application.ExitThread(); }, null);
    });
    reader.IsBackground = true;
    reader.Start();
    Application.Run();
  }

  static void Show(Dictionary<string, object> content) {
    string path = (string)content["icon"];
    if (path != picture) Icon.Icon = System.Drawing.Icon.FromHandle(new Bitmap(new Bitmap(path), 32, 32).GetHicon());
    picture = path;
    // Longer texts are refused.
    string tooltip = (string)content["tooltip"];
    Icon.Text = tooltip.Length > 63 ? tooltip.Substring(0, 63) : tooltip;
    ContextMenuStrip menu = new ContextMenuStrip();
    int index = 0;
    foreach (Dictionary<string, object> item in (System.Collections.ArrayList)content["items"]) {
      string answer = "{\\"menu\\":" + content["menu"] + ",\\"item\\":" + index++ + "}";
      if ((bool)item["separator"]) { menu.Items.Add(new ToolStripSeparator()); continue; }
      // A single "&" would mark a letter for the keyboard.
      ToolStripMenuItem entry = new ToolStripMenuItem(((string)item["label"]).Replace("&", "&&"));
      entry.Enabled = (bool)item["enabled"];
      entry.Checked = (bool)item["checked"];
      entry.Click += (sender, e) => Output.WriteLine(answer);
      menu.Items.Add(entry);
    }
    Icon.ContextMenuStrip = menu;
    Icon.Visible = true;
  }
}
'@
[TrayIcon]::Run()`;
