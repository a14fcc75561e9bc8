# Holds the application's icon beside the clock of Windows. Reads menus, a line of JSON
# each, and writes the number of the item that was chosen. Without anybody who writes it
# ends.
param([string]$Image)
Add-Type -AssemblyName System.Windows.Forms
Add-Type -AssemblyName System.Drawing

$picture = New-Object System.Drawing.Bitmap $Image
$look = Get-ItemProperty 'HKCU:\Software\Microsoft\Windows\CurrentVersion\Themes\Personalize' -ErrorAction SilentlyContinue
if ($look.SystemUsesLightTheme -ne 1) {
  # The picture is black, and so is the bar.
  for ($x = 0; $x -lt $picture.Width; $x++) {
    for ($y = 0; $y -lt $picture.Height; $y++) {
      $opacity = $picture.GetPixel($x, $y).A
      $picture.SetPixel($x, $y, [System.Drawing.Color]::FromArgb($opacity, 255, 255, 255))
    }
  }
}
$menu = New-Object System.Windows.Forms.ContextMenuStrip
$icon = New-Object System.Windows.Forms.NotifyIcon
$icon.Icon = [System.Drawing.Icon]::FromHandle($picture.GetHicon())
$icon.ContextMenuStrip = $menu

function Show-Menu($wanted) {
  # Windows refuses longer ones.
  $icon.Text = $wanted.tooltip.Substring(0, [Math]::Min(63, $wanted.tooltip.Length))
  $menu.Items.Clear()
  foreach ($item in $wanted.items) {
    if ($null -eq $item.label) {
      [void]$menu.Items.Add((New-Object System.Windows.Forms.ToolStripSeparator))
      continue
    }
    $entry = New-Object System.Windows.Forms.ToolStripMenuItem $item.label.Replace('&', '&&')
    $entry.Enabled = $item.enabled
    $entry.Tag = $item.id
    $entry.add_Click({ [Console]::Out.WriteLine($this.Tag) })
    [void]$menu.Items.Add($entry)
  }
  $icon.Visible = $true
}

$reader = New-Object System.IO.StreamReader ([Console]::OpenStandardInput())
$script:next = $reader.ReadLineAsync()
$timer = New-Object System.Windows.Forms.Timer
$timer.Interval = 100
$timer.add_Tick({
  while ($script:next.IsCompleted) {
    $line = $script:next.Result
    if ($null -eq $line) {
      $timer.Stop()
      $icon.Dispose()
      [System.Windows.Forms.Application]::Exit()
      return
    }
    Show-Menu ($line | ConvertFrom-Json)
    $script:next = $reader.ReadLineAsync()
  }
})
$timer.Start()
[System.Windows.Forms.Application]::Run()
