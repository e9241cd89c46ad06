/** Wraps a preview's markup, which uses inline styles only, in a complete page. */
export const previewPage = (body: string) => `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1.0">
<style>
*{box-sizing:border-box;margin:0;padding:0}
body{font-family:-apple-system,BlinkMacSystemFont,"Segoe UI",Roboto,"Helvetica Neue",Arial,sans-serif;word-wrap:break-word;overflow-wrap:break-word;-webkit-font-smoothing:antialiased}
</style>
</head>
<body>${body}</body>
</html>`

/** Joins the markup made for each value. */
export const each = <Value>(values: readonly Value[], draw: (value: Value, at: number) => string) =>
  values.map(draw).join('')

export const count = (length: number) => Array.from({ length }, (_, at) => at)
