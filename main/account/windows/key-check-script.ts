import { readText, silence, writeAnswer } from '#platform/node/index.ts'

/**
 * Reads {filePath, dev, ino} and writes SAFE when only the current user, the system and administrators can reach
 * exactly that file, else UNSAFE. It never writes an access list, a user or an error.
 */
export const keyCheckScript = String.raw`${silence}
$answer = 'UNSAFE'
$file = $null
try {
${readText}
  if ($text.Length -gt 8192) { throw 'length' }
  $request = ConvertFrom-Json $text
  foreach ($name in 'filePath', 'dev', 'ino') {
    if ($request.$name -isnot [string]) { throw 'input' }
  }

  $path = $request.filePath
  if ($path.Length -gt 4096) { throw 'path' }
  if ($path -cnotmatch '^[A-Za-z]:\\[^:\x00\r\n]+\z') { throw 'path' }
  if ($path -cmatch '[ .](\\|\z)') { throw 'path' }
  if (-not [string]::Equals([IO.Path]::GetFullPath($path), $path, [StringComparison]::Ordinal)) { throw 'path' }
  if ($request.dev -cnotmatch '^[0-9]{1,10}\z') { throw 'dev' }
  if ($request.ino -cnotmatch '^[0-9]{1,20}\z') { throw 'ino' }
  $dev = [uint32]::Parse($request.dev)
  $ino = [uint64]::Parse($request.ino)
  if ($ino -eq 0) { throw 'ino' }

  # No link and no junction anywhere on the way, up to the drive's root.
  $place = $path
  while ($place) {
    if (([int] [IO.File]::GetAttributes($place) -band 0x400) -ne 0) { throw 'link' }
    $place = [IO.Path]::GetDirectoryName($place)
  }

  Add-Type -TypeDefinition @'
using System.IO;
using System.Runtime.InteropServices;
using Microsoft.Win32.SafeHandles;

public static class KeyFile {
  [StructLayout(LayoutKind.Sequential)]
  public struct Information {
    public uint Attributes;
    public uint CreatedLow;
    public uint CreatedHigh;
    public uint AccessedLow;
    public uint AccessedHigh;
    public uint WrittenLow;
    public uint WrittenHigh;
    public uint Volume;
    public uint SizeHigh;
    public uint SizeLow;
    public uint Links;
    public uint IndexHigh;
    public uint IndexLow;
    public ulong Index { get { return ((ulong) IndexHigh << 32) | IndexLow; } }
  }

  [DllImport("kernel32.dll", SetLastError = true)]
  private static extern bool GetFileInformationByHandle(SafeFileHandle file, out Information information);

  public static Information Look(SafeFileHandle file) {
    Information information;
    if (!GetFileInformationByHandle(file, out information)) throw new IOException();
    return information;
  }
}
'@

  # Sharing for reading only: nobody can write, rename or replace the file while it is looked at.
  $file = [IO.File]::Open($path, [IO.FileMode]::Open, [IO.FileAccess]::Read, [IO.FileShare]::Read)
  $seen = [KeyFile]::Look($file.SafeFileHandle)
  if ($seen.Volume -ne $dev) { throw 'volume' }
  if ($seen.Index -ne $ino) { throw 'index' }
  if ($seen.Links -ne 1) { throw 'links' }
  # Neither a reparse point nor a folder.
  if (($seen.Attributes -band 0x410) -ne 0) { throw 'kind' }
  if ($seen.SizeHigh -ne 0 -or $seen.SizeLow -lt 1 -or $seen.SizeLow -gt 128) { throw 'size' }

  $sid = [Security.Principal.SecurityIdentifier]
  $me = [Security.Principal.WindowsIdentity]::GetCurrent().User.Value
  $access = $file.GetAccessControl()
  if ($access.GetOwner($sid).Value -cne $me) { throw 'owner' }
  if (-not $access.AreAccessRulesProtected) { throw 'inheritance' }

  $raw = [Security.AccessControl.RawSecurityDescriptor]::new($access.GetSecurityDescriptorBinaryForm(), 0)
  # Without any list, everybody may do everything.
  if ($null -eq $raw.DiscretionaryAcl) { throw 'list' }
  foreach ($entry in $raw.DiscretionaryAcl) {
    if ('AccessAllowed', 'AccessDenied' -cnotcontains [string] $entry.AceType) { throw 'entry' }
  }

  # The current user, the local system and the built-in administrators.
  $trusted = $me, 'S-1-5-18', 'S-1-5-32-544'
  $mine = 0
  foreach ($rule in $access.GetAccessRules($true, $true, $sid)) {
    $kind = [string] $rule.AccessControlType
    $who = $rule.IdentityReference.Value
    if ($kind -ceq 'Allow') {
      if ($trusted -cnotcontains $who) { throw 'rule' }
      if ($who -ceq $me) { $mine++ }
    } elseif ($kind -cne 'Deny') {
      throw 'rule'
    }
  }
  if ($mine -eq 0) { throw 'rule' }
  $answer = 'SAFE'
} catch {
  $answer = 'UNSAFE'
} finally {
  if ($null -ne $file) { $file.Dispose() }
}
${writeAnswer}
exit 0
`
