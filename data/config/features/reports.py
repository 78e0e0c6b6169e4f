"""What the signs of a battle's attributes mean: a record for each that a report can show."""


def make(config):
    icons = {}
    for record in config.groups.get('lordDetails', []):
        if 'mail' in str(record.get('where', '')):
            icons.setdefault(record['icon'], record['name'])
    for number, (icon, name) in enumerate(icons.items()):
        config.add('mail_legend', id=7620 + number, icon=icon, name=name)
