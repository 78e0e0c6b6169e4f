"""A switch whose name holds a blank, as clients ask for it."""


def make(config):
    config.tables['switch'].append({'key': 'Safety tips', 'value': '1'})
