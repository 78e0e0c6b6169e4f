"""What goes on in the contest of two States, and how the kills of weaker lords shrink: two files whose groups have the same name."""

FIRST_LEVEL, LAST_LEVEL = 10, 30                        # of the headquarters, for which kills shrink


def rates(rows, level):
    """Six spans of levels below the player's, from the highest one on, each with what a kill still counts."""
    result, top = {}, level
    for number, row in enumerate(rows, 1):
        low = max(1, level - int(row['below']))
        if top >= low:
            result[f'rate{number}'] = f'{f"{low}-{top}" if low < top else low};{row["kept"]}'
        top = low - 1
    return result


def document(records):
    lines = ['<?xml version="1.0" encoding="utf-8"?>', '<Database>', '<Group id="event_show">']
    lines += ['  <Item ' + ' '.join(f'{name}="{value}"' for name, value in record.items()) + '/>' for record in records]
    return '\n'.join([*lines, '</Group>', '</Database>', ''])


def make(config):
    config.files['client/event_show.xml'] = document(config.groups.pop('state_contest_feature'))
    spans = [{'id': level} | rates(config.tables['shrinking_points'], level) for level in range(FIRST_LEVEL, LAST_LEVEL + 1)]
    config.files['client/scoreFix.xml'] = document(spans)
    for span in spans:
        config.add('score_fix', **span | {'id': f'score_fix{span["id"]}'})
