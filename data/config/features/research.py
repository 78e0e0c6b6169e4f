"""What the trees of research must keep to."""
from collections import Counter

NOT_OPEN = {730400, 730900, 731400, 732000, 732500, 733000, 733600, 734100, 734600}     # clients never open these


def make(config):
    """make-config writes the records: the game's pace depends on them."""


def check(config):
    sciences = config.tables['science']
    yield from (f'science {row["id"]} has an id that clients never open' for row in sciences if int(row['id']) in NOT_OPEN)
    places = Counter((row['branch'], row['at']) for row in sciences)
    yield from (f'{count} sciences of {branch} stand at {at}' for (branch, at), count in places.items() if count > 1)
