"""A record for each rank of an alliance, with a 1 for each right that it has."""


def make(config):
    steps = [(int(row['rank']), row['adds'].split()) for row in config.tables['rank_rights']]
    for rank in range(1, 6):
        config.add('rank', id=1007100 + rank, **{right: int(least <= rank) for least, rights in steps for right in rights})
