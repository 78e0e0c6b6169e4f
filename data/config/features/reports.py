"""What the signs of a battle's attributes mean: a record for each that a report can show."""

FIRST_COUNT, LAST_COUNT = 46615, 46618
KINDS = {1: '103504', 2: '109110', 3: '109111', 4: '109112'}  # of soldiers, by "arms_type"


def make(config):
    icons = {}
    for record in config.groups.get('lordDetails', []):
        if 'mail' in str(record.get('where', '')):
            is_count = FIRST_COUNT <= int(record['id']) <= LAST_COUNT
            icons.setdefault(record['icon'], KINDS.get(int(record['arms_type']), record['name']) if is_count else record['name'])
    for number, (icon, name) in enumerate(icons.items()):
        config.add('mail_legend', id=7620 + number, icon=icon, name=name)
