"""Random books that are wrong today stand in a list, a number to a line, so that no other becomes wrong unseen."""
import pathlib


def add_options(options):
    options.add_argument('--known', type=pathlib.Path, metavar='LIST')
    options.add_argument('--write', action='store_true')


def judge(given, wrong):
    """Says whether anything is wrong that the list doesn't know. What has become right leaves the list, or could become wrong again."""
    if not given.known:
        return bool(wrong)
    tried = range(given.first, given.first + given.count)
    known = {int(line) for line in given.known.read_text().split()} if given.known.exists() else set()
    if given.write:
        given.known.write_text(''.join(f'{number}\n' for number in sorted(known - set(tried) | wrong)))
        return False
    became_wrong, mended = sorted(wrong - known), sorted(known & set(tried) - wrong)
    if became_wrong:
        print('\nRight before and wrong now:', *became_wrong)
    if mended:
        print(f'\nRight now, so take them off {given.known.name} (--write does it):', *mended)
    return bool(became_wrong or mended)
