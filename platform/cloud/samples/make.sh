# Makes the sample results beside this script: make.sh FOLDER, where the folder holds the pictures they are made of
# and, in source/, the program that draws them. Needs ffmpeg, espeak-ng, cc and Noto Serif CJK.
set -e
pictures=$(cd "$1" && pwd)
cd "$(dirname "$0")"
work=$(mktemp -d)
run() { ffmpeg -v error -y "$@"; }
film="-c:v libx264 -preset veryslow -crf 27 -pix_fmt yuv420p -r 25 -c:a aac -b:a 64k -ac 1 -movflags +faststart -map_metadata -1"

# A voice.
espeak-ng -v cmn+f3 -s 165 -p 55 -w $work/voice.wav '大家好，欢迎来到禾田烘焙。今天的面包刚刚出炉。'
run -i $work/voice.wav -af 'silenceremove=start_periods=1:start_threshold=-50dB,apad=pad_dur=0.4' -ar 16000 -ac 1 -map_metadata -1 -fflags +bitexact voice.wav

# A tune: plucked notes over their octave.
note='220*pow(2,(0*eq(k,0)+7*eq(k,1)+12*eq(k,2)+16*eq(k,3)+14*eq(k,4)+12*eq(k,5)+7*eq(k,6)+4*eq(k,7))/12)'
tone=$(echo "0.22*sin(2*PI*($note)*t)*exp(-5*mod(t,0.3))+0.1*sin(PI*($note)*t)*exp(-3*mod(t,0.3))" | sed 's/(k,/(mod(floor(t\/0.3),8),/g')
run -f lavfi -i "aevalsrc='$tone':s=44100:d=14.4" -af 'aecho=0.8:0.6:180:0.3,afade=t=out:st=13:d=1.4' -b:a 64k -ac 1 -map_metadata -1 music.mp3

# A presenter who talks: an open mouth, laid over her smile, changes its height.
portrait='crop=562:1000:238:0,scale=540:960:flags=lanczos,setsar=1'
run -i $pictures/host.jpg -vf "$portrait" $work/host.png
run -f lavfi -i 'color=black:s=272x176,format=rgba' -frames:v 1 -vf "geq=r='if(lt(hypot((X-136)/124,Y/150),1)*gt(Y,12),96,214)':g='if(lt(hypot((X-136)/124,Y/150),1)*gt(Y,12),28,90)':b='if(lt(hypot((X-136)/124,Y/150),1)*gt(Y,12),26,74)':a='255*lt(hypot((X-136)/136,Y/176),1)'" $work/mouth.png
run -loop 1 -framerate 25 -i $work/host.png -loop 1 -framerate 25 -i $work/mouth.png -i voice.wav -filter_complex \
  "[1]scale=w=68:h='26+2*floor(9*abs(sin(t*8.2)*cos(t*3.1)))':eval=frame[mouth];[0][mouth]overlay=245:349:enable='gt(abs(sin(t*8.2)*cos(t*3.1)),0.18)'" \
  -t $(ffprobe -v error -show_entries format=duration -of csv=p=0 voice.wav) $film talk.mp4

# A walk through the shop: along the counter, then two pictures on a blurred ground of their own.
card() { echo "split[a][b];[a]scale=540:960:force_original_aspect_ratio=increase,crop=540:960,gblur=30[c];[b]scale=540:-2[d];[c][d]overlay=0:(H-h)/2"; }
run -loop 1 -framerate 25 -t 4 -i $pictures/counter.jpg -vf "scale=-2:960:flags=lanczos,crop=540:960:'170+(iw-540-170)*t/4':0" -c:v ffv1 $work/1.mkv
run -loop 1 -framerate 25 -t 2 -i $pictures/store.jpg -vf "$(card)" -c:v ffv1 $work/2.mkv
run -loop 1 -framerate 25 -t 2 -i $pictures/cake.jpg -vf "$(card)" -c:v ffv1 $work/3.mkv
run -i $work/1.mkv -i $work/2.mkv -i $work/3.mkv -i music.mp3 -filter_complex '[0][1][2]concat=n=3,format=yuv420p' -map 3:a -t 8 $film shop.mp4

# A longer one, without anything written on it: each picture slowly panned.
n=0
for shot in counter:6 store:4 cake:3 fruit:3; do
  seconds=${shot#*:}
  n=$((n + 1))
  run -loop 1 -framerate 25 -t $seconds -i $pictures/${shot%:*}.jpg -vf "scale=620:1100:force_original_aspect_ratio=increase:flags=lanczos,crop=540:960:'(iw-540)*t/$seconds':'(ih-960)/2',setsar=1" -c:v ffv1 $work/long-$n.mkv
done
run -i $work/long-1.mkv -i $work/long-2.mkv -i $work/long-3.mkv -i $work/long-4.mkv -stream_loop 1 -i music.mp3 -filter_complex '[0][1][2][3]concat=n=4,format=yuv420p' -map 4:a -t 16 $film shop-long.mp4

# A cover.
serif=$(fc-match -f '%{file}' 'Noto Serif CJK SC:bold')
title="drawtext=fontfile=$serif:fontcolor=0xFFF4DC:borderw=7:bordercolor=0x1E4D45:fontsize=128:x=(w-tw)/2"
few='split[a][b];[a]palettegen[p];[b][p]paletteuse=dither=bayer:bayer_scale=4'
run -i $work/host.png -vf "scale=720:1280:flags=lanczos,$title:text=今日新鲜:y=800,$title:text=刚刚出炉:y=950,$few" cover.png

# A picture of the shop.
run -ss 1 -i shop.mp4 -frames:v 1 -q:v 5 shop.jpg

# The presenter in other clothes.
sed 's/0xE3A526/0x3F6FB5/' $pictures/source/scenes.h > $work/scenes.h
cp $pictures/source/trace.c $work
cc -O3 -ffast-math -march=native -fopenmp -w -DSCENE=host $work/trace.c -lm -o $work/trace
$work/trace $work/dressed.ppm 1080 1000 100
run -i $work/dressed.ppm -vf "$portrait,scale=720:1280:flags=lanczos" -q:v 4 photo.jpg
rm -r $work
