#!/usr/bin/env python3
"""Writes manuscripts with habits that random_manuscripts.py doesn't have: mottos, places and tellers below the titles, large quotations and
messages within the chapters, pages around them that look otherwise. Each habit is chosen for itself, so that many meet that seldom do.

usage: random_habits.py BUILD [COUNT [FIRST]] [--before OLD_BUILD] [--keep FOLDER] [--known LIST [--write]]
All else is as with random_manuscripts.py, which also judges the books."""
import itertools, random

from finished_book import Section
from random_manuscripts import BOLD, CENTRED, LARGE, MARKS, main, word_file

WHO = ('Mrs Harrow', 'the lodger', 'old Pell', 'my brother', 'the girl from the bakery', 'Captain Ross', 'nobody in the street', 'the schoolmaster')
DID = ('had painted the fence green', 'was mending a bicycle', 'never answered the telephone', 'carried the milk upstairs', 'had forgotten the umbrella',
    'kept three hens and a goat', 'counted the stairs again', 'laughed at the notice on the gate', 'wanted to be left alone', 'had learned to whistle')
WHEN = ('before the rain began', 'on the far side of the river', 'since the winter of the flood', 'as if nothing had happened', 'with a hand on the rail', 'under the clock',
    'while the kettle boiled', 'three doors down')
NAMES = ('The Fence', 'A Bicycle', 'Milk', 'The Umbrella', 'Three Hens', 'Seven Stairs', 'The Notice', 'Whistling', 'The Flood', 'A Goat', 'Low Water', 'The Clerk')
INNER = ('How It Began', 'A Small Test', 'What to Keep', 'Two Mistakes', 'The Long View', 'Old Habits', 'The Last Word', 'A Way Out', 'By Hand', 'On Foot', 'At Sea', 'For Good')
PLACES = ('London, 1944', 'Stow, 3 May', 'The bakery, 6:15 a.m.', 'Hale, the same night', 'Tangier', 'Three years earlier')
TELLERS = ('Emma', 'Jack')
RIGHTS = ('Copyright © 2024 by Joan Firth. All rights reserved. No part of this book may be reproduced in any form without written permission of the '
    'publisher, except for brief quotations in reviews.')
FRONT = {'introduction': 'Introduction', 'prologue': 'Prologue', 'about this book': 'About This Book', 'a note': 'A Note to the Reader', 'a cast': 'Characters'}
BACK = {'epilogue': 'Epilogue', 'thanks': 'Acknowledgments', 'about the author': 'About the Author', 'questions': 'Discussion Questions', 'glossary': 'Glossary'}

ITALIC = '', '<w:i/>'
BIG = CENTRED, BOLD + LARGE
LOOKS = {'Heading 1': MARKS['Heading 1'], 'Heading 2 below the book\'s title': MARKS['Heading 2'], 'bold': MARKS['bold'], 'bold and centred': MARKS['bold and centred'],
    'large': BIG, 'centred': (CENTRED, ''), 'capitals': ('', ''), 'plain lines': ('', '')}
TITLES = {'name': '{1}', 'chapter': 'Chapter {0}', 'chapter and name': 'Chapter {0}: {1}', 'number': '{0}', 'number and name': '{0}. {1}', 'chapter, name below': 'Chapter {0}'}


class Author:
    subtitle = dedication = ''
    title, name = 'The Toll House', 'Joan Firth'
    may_be_title_or_text = *PLACES, *TELLERS, FRONT['about this book']

    def __init__(self, number):
        self.chance, self.habits, self.written, self.sections = random.Random(f'habits {number}'), {}, [], [Section(None, [''])]
        sentences = [' '.join(parts) for parts in itertools.product(WHO, DID, WHEN)]
        random.Random(number).shuffle(sentences)
        self.sentences = itertools.cycle(sentences)
        self.choose()
        self.write_front()
        for at, name in enumerate(NAMES[:self.chance.randint(5, 12)], 1):
            self.write_chapter(at, name)
        if self.back != 'nothing':
            self.begin(BACK[self.back], [BACK[self.back]], self.other_look, None)
            if self.back == 'glossary':
                for word in ('Pound', 'Quay', 'Toll'):
                    self.say(f'{word}: {self.sentence()}')
            else:
                self.write_prose(1, 2)

    def choose(self):
        self.is_word = self.pick('file', {'Word': 8, 'text': 2}) == 'Word'
        self.form = self.pick('titles', dict(zip(TITLES, (9, 4, 4, 2, 2, 2))))
        look = self.pick('look', dict(zip(LOOKS, (8, 2, 4, 3, 3, 2, 1))) if self.is_word else {'plain lines': 1})
        self.look, self.in_capitals, self.has_title_above = LOOKS[look], look == 'capitals', look.startswith('Heading 2')
        is_marked = look not in ('centred', 'capitals')
        self.room = self.pick('above titles', {'a new page': 4, 'a gap': 3, 'nothing': 2 * is_marked} if self.is_word else {'a gap': 2, 'nothing': 2})
        self.below = self.pick('below titles', {'nothing': 6, 'a motto': 2, 'a place': 2, 'speech': 2, 'a teller': 1})
        self.inner = self.pick('in chapters', {'nothing': 4, 'scenes': 4, 'bold headings': 3, 'bold headings between gaps': 2, 'larger headings': 4, 'numbered scenes': 1, 'a letter': 2,
            'messages': 1, 'a large quotation': 4, 'questions at the end': 1})
        if self.form == 'name' and not look.startswith('Heading') and self.inner in ('bold headings between gaps', 'larger headings', 'a large quotation'):
            self.inner = 'nothing'  # nobody could tell them from the titles
        self.front = self.pick('front', {'nothing': 3, 'a title page': 5, 'a title page and rights': 3})
        self.page = self.pick('first page', {'nothing': 5, 'introduction': 3, 'prologue': 2, 'about this book': 1, 'a note': 1, 'a cast': 1})
        self.back = self.pick('last page', {'nothing': 4, 'epilogue': 2, 'thanks': 2, 'about the author': 1, 'questions': 1, 'glossary': 1})
        self.other_look = self.look if self.pick('other pages', {'like the chapters': 4, 'bold': int(self.is_word)}) != 'bold' else MARKS['bold']
        self.inner_names = itertools.cycle(INNER)

    def pick(self, what, choices):
        choice = self.chance.choices(list(choices), list(choices.values()))[0]
        self.habits[f'{what}: {choice}'] = True
        return choice

    def put(self, text='', look=('', '')):
        self.written.append((text, look))

    def say(self, text, look=('', '')):
        self.sections[-1].lines.append(text)
        self.put(text, look)

    def sentence(self):
        text = next(self.sentences)
        return f'{text[0].upper()}{text[1:]}.'

    def paragraph(self):
        return ' '.join(self.sentence() for _ in range(self.chance.randint(2, 6)))

    def write_prose(self, least, most):
        for _ in range(self.chance.randint(least, most)):
            self.say(self.paragraph())

    def begin(self, title, meant, look, kind):
        if self.room == 'a new page' and self.written and self.written[-1][0] != '\f':
            self.put('\f')
        elif self.room == 'a gap':
            self.put()
            self.put()
        self.sections.append(Section(kind, ['', *meant]))
        self.put(title.upper() if self.in_capitals else title, look)

    def write_front(self):
        if self.has_title_above:
            self.put(self.title, MARKS['Heading 1'])
            self.put(f'by {self.name}')
        elif self.front != 'nothing' and self.is_word:
            self.put(self.title, (CENTRED, BOLD + '<w:sz w:val="48"/>'))
            self.put(self.name, (CENTRED, ''))
            self.put('\f')
            if self.front.endswith('rights'):
                self.put(RIGHTS)
                self.put('\f')
        elif self.front != 'nothing':
            for line in (self.title, f'by {self.name}', '', ''):
                self.put(line)
        if self.page == 'nothing':
            return
        self.begin(FRONT[self.page], [FRONT[self.page]], self.other_look, None)
        if self.page == 'a cast':
            for who in ('Pell, a ferryman', 'Ross, his captain', 'Mrs Harrow, who knows'):
                self.say(who)
        else:
            self.write_prose(2, 3)

    def write_chapter(self, at, name):
        title, place, teller = TITLES[self.form].format(at, name), PLACES[at % len(PLACES)], TELLERS[at % 2]
        below = {'a place': [place, f'{title} {place}'], 'a teller': TELLERS}.get(self.below, [])
        self.begin(title, [title, name, f'{title} {name}', *below], self.look, 'chapter')
        if self.form == 'chapter, name below':
            self.put(name.upper() if self.in_capitals else name, self.look)
        match self.below:
            case 'a motto':
                self.say(f'“{self.sentence()}”', ITALIC)
                self.say('— Old song', ITALIC)
            case 'a place':
                self.put(place, ITALIC)
            case 'a teller':
                self.put(teller, ITALIC)
            case 'speech':
                self.say(f'“{self.sentence()[:-1]}?”')
        self.write_prose(2, 4)
        for _ in range(self.chance.randint(1, 2)):
            self.write_within()
            self.write_prose(2, 4)
        if self.inner == 'numbered scenes':
            for scene in '23':
                self.say(scene, (CENTRED, ''))
                self.write_prose(2, 3)
        elif self.inner == 'questions at the end':
            self.say('Questions', MARKS['bold'])
            for question in (1, 2, 3):
                self.say(f'{question}. {self.sentence()[:-1]}?')

    def write_within(self):
        match self.inner:
            case 'scenes':
                self.put('***', (CENTRED, ''))
            case 'a letter':
                for line in ('Dear Tom,', self.paragraph(), 'Yours, Anna'):
                    self.say(line, ITALIC)
            case 'messages':
                for who in ('ANNA', 'TOM', 'ANNA'):
                    self.say(f'{who}: {self.sentence()}')
            case 'bold headings' if self.is_word:
                self.say(next(self.inner_names), MARKS['bold'])
            case 'bold headings between gaps' if self.is_word:
                self.put()
                self.say(next(self.inner_names), MARKS['bold'])
                self.put()
            case 'larger headings' if self.is_word:
                self.put()
                self.say(next(self.inner_names), ('', BOLD + '<w:sz w:val="28"/>'))
            case 'a large quotation' if self.is_word:
                self.say(' '.join(self.sentence().split()[:6]), BIG)

    def save(self, folder, number):
        path = folder / f'{number}.{"docx" if self.is_word else "txt"}'
        path.write_bytes(word_file(''.join(map(self.word_paragraph, self.written)), 1) if self.is_word else
            '\n\n'.join('' if text == '\f' else text for text, _ in self.written).encode())
        return path

    @staticmethod
    def word_paragraph(written):
        text, (paragraph, letters) = written
        if text == '\f':
            return '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'
        return f'<w:p><w:pPr>{paragraph}</w:pPr>' + f'<w:r><w:rPr>{letters}</w:rPr><w:t>{text}</w:t></w:r>' * bool(text) + '</w:p>'


if __name__ == '__main__':
    main(__doc__, Author)
