import { product } from '#common/product.ts'
import { readText, silence, writeAnswer } from '#platform/node/index.ts'

/**
 * Reads {operation, data} with base64 data, seals or opens it for the current Windows user and writes base64.
 * Any failure is exit code 1 without a word.
 */
export const protectionScript = `${silence}
$code = 1
$data = $null
$result = $null
try {
${readText}
  $request = ConvertFrom-Json $text
  $data = [Convert]::FromBase64String($request.data)
  if ($data.Length -gt 65536) { throw 'size' }

  Add-Type -AssemblyName System.Security
  $entropy = [Text.Encoding]::UTF8.GetBytes('${product.sealEntropy}')
  $scope = [Security.Cryptography.DataProtectionScope]::CurrentUser
  if ($request.operation -ceq 'protect') {
    $result = [Security.Cryptography.ProtectedData]::Protect($data, $entropy, $scope)
  } elseif ($request.operation -ceq 'unprotect') {
    $result = [Security.Cryptography.ProtectedData]::Unprotect($data, $entropy, $scope)
  } else {
    throw 'operation'
  }

  $answer = [Convert]::ToBase64String($result)
${writeAnswer}
  $code = 0
} catch {
  $code = 1
} finally {
  if ($null -ne $data) { [Array]::Clear($data, 0, $data.Length) }
  if ($null -ne $result) { [Array]::Clear($result, 0, $result.Length) }
}
exit $code
`
