# Draws the pictures of the presets and renews their digests: sh draw.sh [PRESET …]. Needs cc and Chromium.
# trace.c lists the scenes. SAMPLES (a pixel) trades time for smoothness; a picture takes about a processor minute.
set -e
cd "$(dirname "$0")"
pictures=../../common/assets/photo-edit
work=$(mktemp -d)
trap 'rm -r "$work"' EXIT

cc -O3 -ffast-math -march=native -fopenmp trace.c -lm -o "$work/trace"
"$work/trace" "$work" 480 640 "${SAMPLES:-64}" "$@"

# Chromium turns the bitmaps into WebP and prints them, a line each.
{
  for bitmap in "$work"/*.bmp; do echo "<img src='$bitmap' alt='$(basename "$bitmap" .bmp)'>"; done
  cat <<'HTML'
<pre></pre><script>onload = () => {
  document.querySelector('pre').textContent = [...document.images].map(image => {
    const canvas = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height })
    canvas.getContext('2d').drawImage(image, 0, 0)
    return `\npicture ${image.alt} ${canvas.toDataURL('image/webp', .86).split(',')[1]}`
  }).join('')
}</script>
HTML
} > "$work/page.html"
# It refuses to run as root inside its sandbox.
if [ "$(id -u)" = 0 ]; then root=--no-sandbox; else root=; fi
"${SHELL_CHROMIUM:-chromium}" --headless=new $root --allow-file-access-from-files --dump-dom \
  "file://$work/page.html" 2> "$work/log" | sed -n 's/<.*//; s/^picture //p' > "$work/lines"
[ -s "$work/lines" ] || { cat "$work/log"; exit 1; }
while read -r name data; do echo "$data" | base64 -d > "$pictures/$name.webp"; done < "$work/lines"

{
  echo '/** SHA-256 of each picture in common/assets/photo-edit; written by art/presets/draw.sh. */'
  echo 'export const digests = {'
  sed -n "s/.*{ *id: '\([^']*\)'.*/\1/p; s/^    id: '\([^']*\)'.*/\1/p" ../../common/creation/photo-presets.ts | while read -r name; do
    case $name in *-*) key="'$name'" ;; *) key=$name ;; esac
    echo "  $key: '$(sha256sum < "$pictures/$name.webp" | cut -c 1-64)',"
  done
  echo '} as const'
} > "$work/digests.ts"
mv "$work/digests.ts" ../../ui/avatar/person/photo-digests.ts
