#!/usr/bin/env python3
"""Writes the patterns in data/hyphenation, each with its licence beside it.

    hyphenation_patterns.py [LANGUAGE …]

libhyphen reads patterns right only when its own program has prepared them. Debian does that for German, English, French, Spanish,
Dutch, Polish and Swedish, so their files lie there as they come. The others are prepared here. A new language is a word in
COLLECTION, if TeX's collection hyph-utf8 has it. The program needs libhyphen-dev, and fetches the packages that it reads.
"""

import pathlib
import re
import subprocess
import sys
import tempfile

PACKAGES = [f"texlive-lang-{name}" for name in ("cyrillic", "czechslovak", "european", "greek", "other", "spanish")]
COLLECTION = {language: [language] for language in """af be bg ca cop cs cu cy da eo et fi fur ga gl grc hr hsb hu hy ia id is ka kmr
    la lt lv mk oc pms rm ru sk sl tk tr uk""".split()} | {
    "el": ["el-monoton"], "el-polyton": ["el-polyton"], "mn": ["mn-cyrl"], "no": ["nb"], "sr": ["sh-latn", "sr-cyrl"]}  # both alphabets
OTHERS = {"it": "hyphen-it", "pt": "hyphen-pt-pt", "pt-BR": "hyphen-pt-br", "ro": "hyphen-ro"}  # TeX's Romanian ones have no licence

HOME = pathlib.Path(__file__).resolve().parents[1] / "data/hyphenation"
PREPARE = "/usr/share/libhyphen/substrings.pl"


def unpack(package, folder):
    subprocess.run(["apt-get", "download", package], cwd=folder, check=True, capture_output=True)
    subprocess.run(["dpkg-deb", "-x", next(folder.glob(f"{package}_*.deb")), folder], check=True)


def as_pattern(word):
    """An exception ("ta-ble") as the pattern of a whole word."""
    return "." + re.sub(r"(?<=\w)(-?)(?=\w)", lambda place: "9" if place[1] else "8", word) + "."


def from_collection(names, folder):
    place = next(folder.rglob("hyph-utf8/patterns"))
    patterns, licences = [], []
    for name in names:
        exceptions = place / f"txt/hyph-{name}.hyp.txt"
        patterns += (place / f"txt/hyph-{name}.pat.txt").read_text().split()
        patterns += map(as_pattern, exceptions.read_text().split() if exceptions.exists() else [])
        head = (place / f"tex/hyph-{name}.tex").read_text().split("\\patterns")[0].splitlines()
        licences.append("\n".join(line[2:].rstrip() for line in head if line.startswith("%")).strip())
    return patterns, "\n\n".join(licences) + "\n"


def from_dictionary(folder):
    file = next(path for path in folder.rglob("hyph_*.dic") if not path.is_symlink())
    encoding, patterns = file.read_bytes().split(None, 1)
    return [line for line in patterns.decode(encoding.decode()).splitlines() if not line.startswith("%")]


def write(language, patterns):
    # Where a pattern comes twice, the last one counts. The program divides what stands between hyphens and apostrophes, so that
    # patterns with these would never serve.
    kept = {re.sub(r"\d", "", pattern): pattern for pattern in patterns if not re.search("['’ʼ-]", pattern)}
    with tempfile.NamedTemporaryFile("w") as plain:
        plain.write("\n".join(kept.values()) + "\n")
        plain.flush()
        subprocess.run(["perl", PREPARE, plain.name, HOME / f"{language}.dic", "UTF-8"], check=True, stdout=subprocess.DEVNULL)


with tempfile.TemporaryDirectory() as scratch:
    wanted = sys.argv[1:] or [*COLLECTION, *OTHERS]
    collection = pathlib.Path(scratch, "collection")
    collection.mkdir()
    for package in PACKAGES if set(wanted) & set(COLLECTION) else []:
        unpack(package, collection)
    for language in wanted:
        if language in COLLECTION:
            patterns, licence = from_collection(COLLECTION[language], collection)
            (HOME / f"{language}.txt").write_text(licence)
        else:
            folder = pathlib.Path(scratch, language)
            folder.mkdir()
            unpack(OTHERS[language], folder)
            patterns = from_dictionary(folder)
        write(language, patterns)
