#!/usr/bin/python3
"""Makes the five poster fonts: poster/fonts/make.py

Needs npm, and Debian's python3-fonttools and fonts-smiley-sans. The sources (130 MB) are fetched into a temporary folder.

An exported poster carries the whole file of each font that it uses, so the files are small: the two families with weights
are cut to the characters that shops write, and hold the weights 400 to 900 in one file.
"""
import shutil
import subprocess
import tarfile
import tempfile
from pathlib import Path

from fontTools import subset, varLib
from fontTools.designspaceLib import AxisDescriptor, DesignSpaceDocument, SourceDescriptor
from fontTools.ttLib import TTFont

here = Path(__file__).parent
display = Path('/usr/share/fonts/truetype/smiley-sans/SmileySans-Oblique.ttf')
display_licence = Path('/usr/share/doc/fonts-smiley-sans/copyright')

with_weights = {
    'NotoSansSC[wght].ttf': ('noto-sans-sc@0.4.3', 'NotoSansSC'),
    'NotoSerifSC[wght].ttf': ('noto-serif-sc@0.4.3', 'NotoSerifSC'),
}
whole = {
    'ZCOOLKuaiLe-Regular.ttf': ('zcool-kuaile@0.4.2', 'ZCOOLKuaiLe'),
    'MaShanZheng-Regular.ttf': ('ma-shan-zheng@0.4.3', 'MaShanZheng'),
}


def fetch(package, folder):
    """Unpacks a package below the folder."""
    ask = ['npm', 'pack', '--silent', f'@expo-google-fonts/{package}']
    archive = subprocess.run(ask, cwd=folder, check=True, capture_output=True, text=True).stdout.strip()
    to = folder / package
    with tarfile.open(folder / archive) as packed:
        packed.extractall(to)
    return to / 'package'


def characters():
    """GB 2312, Latin-1, common punctuation and what the display face has, so that a change of face changes no character."""
    every = (bytes([high, low]) for high in range(0xA1, 0xF8) for low in range(0xA1, 0xFF))
    chinese = ''.join(pair.decode('gb2312', 'ignore') for pair in every)
    common = [*range(0x20, 0x7F), *range(0xA0, 0x100), *range(0x2010, 0x2040), *range(0x3000, 0x3020), *range(0xFF00, 0xFFF0)]
    return {*map(ord, chinese), *common, *TTFont(display).getBestCmap()}


def cut(path, keep):
    options = subset.Options(layout_features=[], hinting=False, name_IDs=['*'], notdef_outline=True)
    options.drop_tables += ['GSUB', 'GPOS', 'GDEF', 'BASE', 'VORG', 'vhea', 'vmtx', 'STAT', 'DSIG']
    font = subset.load_font(str(path), options)
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=keep)
    cutter.subset(font)
    return font


def joined(light, black):
    """One font whose weight can be any from that of the first to that of the second."""
    space = DesignSpaceDocument()
    space.addAxis(AxisDescriptor(tag='wght', name='Weight', minimum=400, default=400, maximum=900))
    for font, weight in ((light, 400), (black, 900)):
        space.addSource(SourceDescriptor(font=font, name=str(weight), location={'Weight': weight}))
    return varLib.build(space)[0]


with tempfile.TemporaryDirectory() as temporary:
    keep = characters()
    for name, (package, family) in {**with_weights, **whole}.items():
        source = fetch(package, Path(temporary))
        regular = source / '400Regular' / f'{family}_400Regular.ttf'
        if name in whole:
            shutil.copyfile(regular, here / name)
        else:
            joined(cut(regular, keep), cut(source / '900Black' / f'{family}_900Black.ttf', keep)).save(here / name)
        shutil.copyfile(source / 'LICENSE_FONT', here / f'{family}.licence.txt')
    shutil.copyfile(display, here / display.name)
    shutil.copyfile(display_licence, here / 'SmileySans.licence.txt')
