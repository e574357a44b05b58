#!/usr/bin/env python3
"""Makes book folders as ordinary authors have them, and says which of them the program reads otherwise than they are meant.

usage: random_folders.py BUILD [COUNT [FIRST]] [--before OLD_BUILD] [--keep FOLDER] [--known LIST [--write]]      BUILD is the folder of the built programs (build/release)

Each author has habits: how files are called, what stands above a chapter, which pages lie around the text, what else lies in the
folder. The folder is made from the book that the author means, so that book is known: its sections in their order, with kind, number
and title, and each word once and in its place. A folder is known by its number: the same number always gives the same folder.

Each wrong folder gets a line: its number, what is wrong first, and the author's habits. With --before, an earlier program reads the
wrong ones too, and only what it has right is a fault: what was taken away. With --keep, the wrong ones are left in FOLDER.
With --known, only a number that isn't in the LIST may not be wrong, nor one in it be right; --write brings the list up to date."""
import argparse, collections, html, json, os, pathlib, random, re, subprocess, sys, tempfile, urllib.parse
from concurrent.futures import ThreadPoolExecutor
from dataclasses import dataclass

import known_faults

AT_ONCE = 4
TITLE = 'The Long Way'

# ---- What authors do, and how many of a hundred ----
# {at} is a file's place among all, {n} a chapter's, {of_part} the same within its part. {form} is "Interview", then "Interview 2", as file managers count.

LANGUAGES = {'en': 76, 'de': 10, 'fr': 7, 'es': 7}
FORMS = {'novel': 38, 'novel told by turns': 12, 'guide': 12, 'poems': 12, 'recipes': 7, 'interviews': 7, 'diary': 6, 'workbook': 6}
FILES = {'{at:02}-{slug}': 28, '{at:02}': 14, '{chapter_slug}-{n}': 12, '{chapter} {n}': 9, 'ch{n:02}': 7, '{at:02} - {title}': 9, '{at}. {title}': 4, '{title}': 5,
    '{form}': 3, 'part{part}-ch{of_part}': 5, 'part-{part}/{of_part:02}-{slug}': 5}
SAYS_TITLE = re.compile('{title}|{slug}')
HEADINGS = {'# {title}': 34, '## {title}': 16, '{title}\n=====': 4, '# {chapter} {n}': 8, '# {chapter} {n}: {title}': 8, '# {n}. {title}': 8, '# {n}': 3, '# {roman}': 3,
    '## {chapter} {n}': 5, '# {chapter} {n}\n\n## {title}': 5, '': 7}
METADATA = {'': 66, 'title: "{name}"': 8, 'title: "{name}"\ntags: [draft, sea]': 4, 'status: draft\ntags:\n  - sea\n  - winter': 7, '{place}: Lisbon': 4,
    'Chapter: {n}\nWord count: 2100': 3, 'POV: Anna\nStatus: draft': 3, f'title: {TITLE}': 5}
INNER = {'': 40, 'scenes': 25, 'smaller headings': 20, 'place and date': 15}
LENGTHS = {25: 18, 130: 35, 600: 37, 2500: 10}  # words
BESIDE = {'': 56, 'notes outside the manuscript': 10, 'an empty page': 8, "a synchroniser's copy": 8, 'an old version': 7, 'a backup of the book file': 5, 'pictures': 6}
PAGES = {  # and their names in English, German, French and Spanish
    'dedication': (8, 'Dedication', 'Widmung', 'Dédicace', 'Dedicatoria'),
    'epigraph': (4, 'Epigraph', '', '', ''),
    'foreword': (6, 'Foreword', 'Vorwort', 'Avant-propos', 'Prefacio'),
    'introduction': (9, 'Introduction', 'Einleitung', 'Introduction', 'Introducción'),
    'prologue': (17, 'Prologue', 'Prolog', 'Prologue', 'Prólogo'),
    'epilogue': (13, 'Epilogue', 'Epilog', 'Épilogue', 'Epílogo'),
    'acknowledgments': (12, 'Acknowledgments', 'Danksagung', 'Remerciements', 'Agradecimientos'),
    'appendix': (4, 'Appendix', 'Anhang', 'Annexe', 'Apéndice'),
    'notes': (5, 'Notes', 'Anmerkungen', 'Notes', 'Notas'),
    'about-author': (12, 'About the Author', 'Über die Autorin', "À propos de l'autrice", 'Sobre la autora')}
IN_FRONT = ['dedication', 'epigraph', 'foreword', 'introduction', 'prologue']

# ---- Their words ----

CHAPTER, PLACE = ['Chapter', 'Kapitel', 'Chapitre', 'Capítulo'], ['Location', 'Ort', 'Lieu', 'Lugar']
DATES, UNTITLED = ['May {}', '{}. Mai', '{} mai', '{} de mayo'], ['Untitled', 'Unbenannt', 'Sans titre', 'Sin título']
TITLES = [line.split(', ') for line in (
    'The Ferry, Salt, Snow, The Lamp, Bread, Night Train, What Remains, The Long Winter, Stone, The Letter, Rain, Home Again, The Orchard, Under the Bridge',
    'Die Fähre, Salz, Schnee, Die Lampe, Brot, Nachtzug, Was bleibt, Der lange Winter, Stein, Der Brief, Regen, Wieder daheim, Der Garten, Unter der Brücke',
    'Le bateau, Le sel, La neige, La lampe, Le pain, Train de nuit, Ce qui reste, Le long hiver, La pierre, La lettre, La pluie, Le retour, Le verger, Sous le pont',
    'El barco, La sal, La nieve, La lámpara, El pan, Tren nocturno, Lo que queda, El largo invierno, La piedra, La carta, La lluvia, De vuelta, El huerto, Bajo el puente')]
LIKE_PAGES = [line.split(', ') for line in (  # between two chapters they are chapters, as a poem called "Dedication" is a poem
    'Copyright Basics, A Note on Names, Content Warning, Notes from the Harbour, Introduction, Newsletter', 'Vorbemerkung, Einleitung', 'Avertissement', 'Advertencia')]
PARTS = ['Part One', 'Part Two', 'Part Three', 'Part Four', 'Part Five', 'Part Six']
FORM_FILES = {'poems': 'Poem', 'recipes': 'Recipe', 'interviews': 'Interview', 'workbook': 'Week'}
PEOPLE = 'Anna Ben Cleo Liv Emma Finn Greta Hugo Ida Jonas Klara Leo Mara Nils'.split()
ROMAN = 'I II III IV V VI VII VIII IX X XI XII'.split()
SAMPLE = dict(at=1, n=1, title='The Ferry', slug='the-ferry', chapter='Chapter', chapter_slug='chapter', part=1, of_part=1, day=3, roman='I', name='The Ferry', form='Interview 2', place='Location')
QUESTIONS = ['Where were you born?', 'Who taught you to swim, and where was that?', 'When did you first see the sea?', 'What did your mother cook on Sundays?',
    'What was the hardest winter that you remember?', 'Which song did you sing at work?']
VOCABULARY = ('sea house night window letter road winter bread lamp harbour sister garden morning stone river train silence boat hill rain door kitchen table snow field horse candle market bridge '
    'tower walked carried opened found heard waited remembered wrote sang slept slowly never always quietly again under over behind without toward every another little old cold warm empty blue').split()


def words(text):
    return re.findall(r'[^\W_]+', text.lower())


def slug(title):
    return '-'.join(words(title))


@dataclass
class Section:
    """What a file is to its author. Where more than one reading is right, all are here."""
    kinds: list
    number: int | None  # its place among the chapters or parts
    titles: list
    heads: list  # what may stand above the text, with the number
    text: str


class Author:
    def __init__(self, number):
        self.chance = random.Random(number)
        self.language, self.form, self.files, self.heading, self.metadata, self.inner, self.length, self.beside = map(
            self.one_of, (LANGUAGES, FORMS, FILES, HEADINGS, METADATA, INNER, LENGTHS, BESIDE))
        self.tongue = list(LANGUAGES).index(self.language)
        self.count = self.chance.choice([3, 4, 5, 5, 6, 7, 8, 9, 12])
        self.numbers = ''
        self.be_sensible()
        self.smaller = self.chance.choice(['##', '###']) if '## ' in self.heading else '##'  # headings within a chapter
        self.habits = [self.language, self.form, self.files.format(**SAMPLE) + '.md', self.heading.format(**SAMPLE) or 'no titles', self.metadata.format(**SAMPLE), self.inner,
            f'{self.length} words', self.beside, self.numbers]
        self.manuscript, self.meant = {}, []  # the files, and what each is, in the order of the book
        self.write_book()
        self.lay_beside()

    def one_of(self, habits):
        return self.chance.choices(list(habits), habits.values())[0]

    def happens(self, percent):
        return self.chance.random() * 100 < percent

    def be_sensible(self):
        """Lets only such habits meet as one author can have, and as somebody could read rightly."""
        by_turns, is_novel = self.form == 'novel told by turns', self.form.startswith('novel')
        if self.happens({'novel told by turns': 50, 'interviews': 30, 'recipes': 20, 'workbook': 20}.get(self.form, 0)) or (by_turns and self.files == '{title}'):
            self.files = '{form}'
        if self.form == 'diary' and self.happens(60):
            self.files = '2026-05-{day:02}'
        if not is_novel and self.form != 'guide' and self.heading not in ('# {title}', '## {title}', '{title}\n=====', ''):
            self.heading = '# {title}'
        if not self.heading and '{name}' not in self.metadata and not re.search('{title|{slug|{day' + '|{at|{chapter' * is_novel, self.files):
            self.heading = '## {title}'
        if '{n}' in self.heading and '{part}' in self.files or (by_turns and self.heading == '# {n}. {title}'):
            self.numbers = self.chance.choice(['', 'counted anew'])  # in each part, or for each voice
        elif self.heading == '# {n}. {title}' and self.happens(25):
            self.numbers = 'counted down'

    # ---- The book ----

    def write_book(self):
        pages = [kind for kind, (often, *names) in PAGES.items() if names[self.tongue] and self.happens(often)]
        in_front = [kind for kind in pages if kind in IN_FRONT]
        self.at = 0 if len(in_front) == 1 else 1  # "00-prologue.md"
        self.pages_have_titles = self.happens(75)
        for kind in in_front:
            self.write_page(kind)
        self.write_chapters()
        for kind in pages[len(in_front):]:
            self.write_page(kind)

    def titles(self):
        if self.form == 'diary':
            return [DATES[self.tongue].format(day) for day in self.days]
        if self.form == 'interviews':
            return PEOPLE[:self.count]
        if self.form == 'novel told by turns':
            voices = self.chance.sample(PEOPLE, self.chance.choice([2, 3]))
            return [voices[place % len(voices)] for place in range(self.count)]
        titles = self.chance.sample(TITLES[self.tongue], self.count)
        if self.form in ('novel', 'guide', 'poems') and self.happens(20):
            title = PAGES['dedication'][1 + self.tongue] if self.form == 'poems' else self.chance.choice(LIKE_PAGES[self.tongue])
            titles[self.chance.randrange(1, self.count - 1)] = title
            self.habits.append(f'a chapter called “{title}”')
        return titles

    def write_chapters(self):
        self.days = sorted(self.chance.sample(range(1, 29), self.count))
        titles, chapter = self.titles(), CHAPTER[self.tongue]
        in_part = max(self.chance.choice([1, 2, 3, 4]), -(-self.count // len(PARTS)))
        has_parts = self.language == 'en' and self.happens(50 if '{part}' in self.files else 8)
        unwritten = self.chance.sample(range(1, self.count + 1), self.count // 3) if self.heading and self.happens(40 if self.files == '{form}' else 15) else []
        self.habits += ['pages for parts'] * has_parts + ['chapters not written yet'] * (unwritten != [])
        for place, title in enumerate(titles, 1):
            part, of_part, of_title = (place - 1) // in_part + 1, (place - 1) % in_part + 1, titles[:place].count(title)
            if has_parts and of_part == 1:
                name = PARTS[part - 1]
                self.add(self.page_file(name), '', self.page_heading(name), Section(['part'], part, [name], [name], ''))
            said = {'': place, 'counted down': self.count + 1 - place, 'counted anew': of_part if '{part}' in self.files else of_title}[self.numbers]
            form, of_form = (title, of_title) if self.form == 'novel told by turns' else (FORM_FILES.get(self.form, chapter), place)
            fields = dict(at=self.at, n=place, title=title, slug=slug(title), chapter=chapter, chapter_slug=slug(chapter), part=part, of_part=of_part, day=self.days[place - 1],
                form=form if of_form == 1 else f'{form} {of_form}', name=title if '{title}' in self.heading or not self.heading else f'{chapter} {said}', place=PLACE[self.tongue])
            file, heading = self.files.format(**fields), self.heading.format(**fields | dict(n=said, roman=ROMAN[place - 1]))
            self.add(file, self.metadata.format(**fields), heading, self.chapter(file, heading, title, place, '' if place in unwritten else self.text()))

    def chapter(self, file, heading, title, place, text):
        """It is called as its heading says, else as its metadata, else as its file."""
        number = f'{CHAPTER[self.tongue]} {place}'
        of_file = title if SAYS_TITLE.search(self.files) else number if '{chapter' in self.files else file if '{day' in self.files else ''
        if '{n}' in self.heading or '{roman}' in self.heading:
            titles, heads = [heading.split('\n')[0].strip('# ')], [heading]
        else:
            name = title if heading or '{name}' in self.metadata else of_file
            titles, heads = [name], [name if name == number else f'{place} {name}']
        if heading.startswith('##') and of_file not in ('', titles[0]):  # "Chapter 1", as the file is called, may stand above "The Ferry"
            titles, heads = [*titles, of_file], [*heads, f'{of_file} {heading}']
        if titles == ['']:
            return Section(['untitled', 'chapter'], None, titles, [*heads, ''], text)
        return Section(['chapter'], None if self.numbers else place, titles, heads, text)

    def write_page(self, kind):
        name = PAGES[kind][1 + self.tongue]
        has_title = (self.pages_have_titles and self.heading != '') or "'" in name  # which file names seldom have
        self.habits.append(f'{kind} {"with a title" if has_title else "by its file name"}')
        file = f'{self.at:02}' if self.files == '{at:02}' and has_title and self.happens(50) else self.page_file(name)
        text = 'For my sister' if kind == 'dedication' else self.prose(30 if kind in ('epigraph', 'about-author') else self.length)
        heads = [name, ''] if kind in ('dedication', 'epigraph') else [name]
        metadata = '' if '{n}' in self.metadata else self.metadata.format(name=name, place=PLACE[self.tongue])
        self.add(file, metadata, self.page_heading(name) if has_title else '', Section([kind], None, [name], heads, text))

    def page_file(self, name):
        if '{at' in self.files:
            return (self.files if SAYS_TITLE.search(self.files) else '{at:02}-{slug}').format(at=self.at, title=name, slug=slug(name))
        return name if ' ' in self.files or '{title}' in self.files else slug(name)

    def page_heading(self, name):
        return f'{name}\n=====' if '=' in self.heading else f'{"##" if self.heading.startswith("##") else "#"} {name}'

    def add(self, file, metadata, heading, section):
        self.manuscript[file + '.md'] = '\n\n'.join(part for part in (metadata and f'---\n{metadata}\n---', heading, section.text) if part) + '\n'
        self.meant.append(section)
        self.at += 1

    # ---- The text ----

    def some_words(self, count):
        return ' '.join(self.chance.choices(VOCABULARY, k=max(3, count))).capitalize()

    def prose(self, count):
        paragraphs, count = [], int(count * self.chance.uniform(.6, 1.4))
        while count > 0:
            paragraphs.append(self.some_words(min(count, self.chance.randint(15, 90))) + '.')
            count -= len(words(paragraphs[-1]))
        return '\n\n'.join(paragraphs)

    def text(self):
        smaller, prose = self.smaller, self.prose(self.length)
        match self.form:
            case 'poems':
                return '\n\n'.join('\\\n'.join(self.some_words(5) for _ in range(4)) for _ in range(self.chance.randint(1, 5)))
            case 'recipes':
                return f'{smaller} Ingredients\n\n- {self.some_words(3)}\n- {self.some_words(3)}\n\n{smaller} Method\n\n{self.prose(min(self.length, 130))}'
            case 'interviews':
                return '\n\n'.join(f'**{question}** {self.some_words(self.length // 6)}.' for question in QUESTIONS)
            case 'workbook':
                return '\n\n'.join([prose, f'{smaller} Questions', *QUESTIONS, f'{smaller} Exercise', self.prose(40)])
        match self.inner:
            case 'scenes':
                return f'{prose}\n\n* * *\n\n{self.prose(self.length)}'
            case 'smaller headings':
                return f'{prose}\n\n{smaller} {self.some_words(3)}\n\n{self.prose(self.length)}'
            case 'place and date':
                place = f'Lisbon, {self.chance.randint(1900, 1990)}'
                return f'{"###" if "## " in self.heading else "##"} {place}\n\n{prose}' if self.heading and self.happens(50) else f'*{place}*\n\n{prose}'
        return prose

    # ---- The folder ----

    def lay_beside(self):
        """What else lies there is no part of the book."""
        file = self.chance.choice([file for file, section in zip(self.manuscript, self.meant) if section.text])
        stem, text = f'manuscript/{file.removesuffix(".md")}', self.manuscript[file]
        about = f'[book]\ntitle = "{TITLE}"\nauthor = "Ann Lee"\nlanguage = "{self.language}"\n'
        copy = self.chance.choice([' (conflicted copy 2026-12-01)', " (Ann's conflicted copy 2026-12-01)", '.sync-conflict-20261201-101500-ABCDEFG'])
        old = self.chance.choice([' (old)', '_backup', ' old', '-old'])
        others = {
            'notes outside the manuscript': {'notes.md': '# Notes\n\nAsk Anna about the harbour.\n'},
            'an empty page': {f'manuscript/{UNTITLED[self.tongue]}.md': self.chance.choice(['', '', '<!-- ideas -->\n', '---\ntags: []\n---\n'])},
            "a synchroniser's copy": {f'{stem}{copy}.md': text},
            'an old version': {f'{stem}{old}.md': re.sub(r'\b(sea|night|road|never)\b', 'harbour', text)},
            'a backup of the book file': {f'{TITLE}{old.replace("_", " ")}.folvane': about.replace(TITLE, 'A Working Title')},
            'pictures': {'figures/harbour.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><path d="M0 0h40v30z"/></svg>\n'}}.get(self.beside, {})
        self.old_version = f'{stem}{old}.md' if self.beside == 'an old version' else None

        build = '\n[build]\n' + 'manuscript = ["manuscript/**/*.md"]\n' * ('/' in self.files)
        if list(self.manuscript) != sorted(self.manuscript, key=lambda file: file.encode().split(b'/')) or self.happens(10):
            build += f'order = {json.dumps([f"manuscript/{file}" for file in self.manuscript], ensure_ascii=False)}\n'
            self.habits.append('an order in the book file')
        book_file = f'{TITLE}.folvane' if self.beside == 'a backup of the book file' or self.happens(20) else 'book.toml'
        self.folder = {f'manuscript/{file}': text for file, text in self.manuscript.items()} | others | {book_file: about + build}

    def make_folder(self, folder):
        for file, text in self.folder.items():
            (folder / file).parent.mkdir(parents=True, exist_ok=True)
            (folder / file).write_text(text)


# ---- What the program makes of it ----

def fault(build, author, keep=None):
    """The first thing that isn't as the author means it."""
    with tempfile.TemporaryDirectory() as home:
        book = pathlib.Path(home, 'book')
        author.make_folder(book)
        try:
            found = difference(author, *read_book(build.resolve(), book, author.old_version))
        except (RuntimeError, subprocess.TimeoutExpired) as error:
            found = str(error)
        if found and keep:
            author.make_folder(keep)
        return found


def read_book(build, book, old_version):
    """Gives what the window knows of a book, and its page of HTML."""
    def run(tool, *arguments, **options):
        done = subprocess.run([build / 'tools' / tool, book, *arguments], capture_output=True, text=True, timeout=300, env={**os.environ, 'HOME': str(book.parent)}, **options)
        if done.returncode:
            raise RuntimeError('refused: ' + (done.stdout or done.stderr).replace(str(book), 'the book').split('\n')[0][:160])
        return done.stdout

    state, check = map(json.loads, run('ask', input='GET /api/state\nGET /api/check\n').splitlines())
    if old_version in state['files']:
        if not any(old_version in finding['message'] for finding in check['findings']):
            raise RuntimeError(f'“{old_version}” is in the book, and the check doesn\'t ask')
        (book / old_version).unlink()  # as its author does when asked
        state = json.loads(run('ask', 'GET', '/api/state'))
    run('render_book', '--html', book.parent / 'page.html')
    return state, (book.parent / 'page.html').read_text()


def difference(author, state, page):
    if state['meta']['title'] != TITLE:
        return f'the book is called “{state["meta"]["title"]}”'
    sections = [section for section in state['sections'] if section['source']]
    if len(sections) != len(author.meant):
        came, wanted = (collections.Counter(' '.join(words(title or 'untitled')) for title in titles) for titles in (
            [section['title'] for section in sections], [meant.titles[0] for meant in author.meant]))
        changes = [f'no “{title}”' for title in wanted - came] + [f'“{title}” too many' for title in came - wanted]
        return f'{len(sections)} sections for {len(author.meant)}: {", ".join(changes[:3])}{" …" if len(changes) > 3 else ""}'

    printed = dict(re.findall(r'<section [^>]*id="([^"]*)">(.*?)</section>', page, re.S))
    contents = {urllib.parse.unquote(place): re.sub('<[^>]*>', '', html.unescape(entry)) for place, entry in re.findall(r'<li class="toc-[^"]*"><a href="#([^"]*)">(.*?)</a>', page)}
    for meant, section in zip(author.meant, sections):
        kind, number, title, entry = section['kind'], section['number'], section['title'] or '', contents.get(section['id'], '')
        name = f'{meant.kinds[0]} {meant.number or "–"} “{meant.titles[0]}”'
        if kind not in meant.kinds or (meant.number and number != meant.number) or words(title) not in map(words, meant.titles):
            return f'{name} is {kind} {number or "–"} “{title}”'
        got, wanted = words_on_page(printed.get(section['id'], ''), number), [words(f'{head} {meant.text}') for head in meant.heads]
        if got not in wanted:
            return f'{name}: {first_difference(wanted[0], got)}'
        if meant.titles[0] and '' not in meant.heads and words(entry) not in map(words, meant.titles + meant.heads):
            return f'{name} is “{entry}” in the contents'
    places = [section['id'] for section in sections]
    return None if [place for place in printed if place in places] == places else 'the sections are printed in another order'


def words_on_page(section, number):
    section = re.sub(r'<p class="chapter-number">.*?</p>', f'{number} ', section)  # "One", in the book's language
    section = re.sub(r'</?(?:a|b|em|i|small|span|strong)\b[^>]*>|<svg.*?</svg>', '', section, flags=re.S)
    return words(html.unescape(re.sub(r'<[^>]*>', ' ', section)))


def first_difference(wanted, got):
    at = next((at for at, pair in enumerate(zip(wanted, got)) if pair[0] != pair[1]), min(len(wanted), len(got)))
    near = slice(max(0, at - 3), at + 4)
    return f'“{" ".join(got[near])}” is printed for “{" ".join(wanted[near])}”'


def main():
    options = argparse.ArgumentParser(usage=__doc__.split('usage: ')[1].split('   ')[0])
    options.add_argument('build', type=pathlib.Path)
    options.add_argument('count', type=int, nargs='?', default=300)
    options.add_argument('first', type=int, nargs='?', default=1)
    options.add_argument('--before', type=pathlib.Path)
    options.add_argument('--keep', type=pathlib.Path)
    known_faults.add_options(options)
    given = options.parse_args()

    def judge(number):
        author = Author(number)
        found = fault(given.build, author, given.keep and given.keep / str(number))
        return number, [habit.replace('\n', ' / ') for habit in author.habits if habit], found, bool(found and given.before and not fault(given.before, author))

    wrong, wrong_numbers, taken_away, met = collections.Counter(), set(), [], collections.Counter()
    with ThreadPoolExecutor(AT_ONCE) as side_by_side:
        for number, habits, found, was_right in side_by_side.map(judge, range(given.first, given.first + given.count)):
            met.update(['all', *habits])
            if found:
                wrong.update(['all', *habits])
                wrong_numbers.add(number)
                taken_away += [number] * was_right
                print(f'{number}{" became wrong" if was_right else ""}: {found} [{"; ".join(habits)}]', flush=True)
    print(f'\n{given.count - wrong["all"]} of {given.count} are right ({100 - 100 * wrong["all"] / given.count:.1f} %). How often a habit goes wrong:')
    for habit in sorted(wrong - collections.Counter({'all': wrong['all']}), key=lambda habit: -wrong[habit] / (met[habit] + 3)):  # "1 of 1" says little
        print(f'{100 * wrong[habit] / met[habit]:4.0f} %  {wrong[habit]:3} of {met[habit]:3}  {habit}')
    if given.before:
        print(f'\n{len(taken_away)} were right before: {", ".join(map(str, taken_away)) or "none"}')
    sys.exit(bool(taken_away if given.before else known_faults.judge(given, wrong_numbers)))


main()
