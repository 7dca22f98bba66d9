import {
  type BrowserAnnotationElementPresentation,
  type BrowserAnnotationLabel,
  BrowserAnnotationLimit,
} from '@shared/cowork/browserAnnotations';
import { toHexColour } from './colour';
import { create } from './create';
import type { Labels } from './labels';

type Values = BrowserAnnotationElementPresentation;
type Property = keyof Values;
type StyleProperty = Exclude<Property, 'text' | 'opacity'>;
type Option = [value: string, label?: BrowserAnnotationLabel];

const WEIGHTS = [...Array.from({ length: 9 }, (_, index) => String((index + 1) * 100)), 'normal', 'bold'];
const FONTS = ['system-ui', '-apple-system', 'Arial', 'Georgia', '"Times New Roman"', 'monospace'];
const DIRECTIONS: Option[] = [
  ['row', 'horizontal'],
  ['column', 'vertical'],
  ['row-reverse', 'horizontalReverse'],
  ['column-reverse', 'verticalReverse'],
];
const EDGES: Option[] = [
  ['flex-start', 'start'],
  ['center', 'center'],
  ['flex-end', 'end'],
];
const JUSTIFICATIONS: Option[] = [
  ...EDGES,
  ['space-between', 'spaceBetween'],
  ['space-around', 'spaceAround'],
  ['space-evenly', 'spaceEvenly'],
];
const SIDES = ['top', 'right', 'bottom', 'left'] as const;

/** One control shows and changes one value of the element. */
type Fill = (values: Values, canEditText: boolean) => void;

/** The controls for an element's text and look. */
export class PropertyRows {
  readonly element = create('div', { className: 'rows' });
  private readonly labels: Labels;
  private readonly change: (property: Property, value: string | number) => void;
  private readonly fills: Fill[] = [];

  constructor(labels: Labels, change: (property: Property, value: string | number) => void) {
    this.labels = labels;
    this.change = change;
    const padding = SIDES.map(side => this.length(`padding${capital(side)}`, side));
    const margin = SIDES.map(side => this.length(`margin${capital(side)}`, side));
    this.add('text', this.text());
    this.add('textColor', this.colour('color'));
    this.add('background', this.colour('backgroundColor'));
    this.add('font', this.choice('fontFamily', FONTS.map(plain)));
    this.add('fontSize', this.length('fontSize'));
    this.add('fontWeight', this.choice('fontWeight', WEIGHTS.map(plain)));
    this.add('opacity', this.opacity());
    this.add('borderRadius', this.length('borderRadius'));
    this.add('borderColor', this.colour('borderColor'));
    this.add('borderWidth', this.length('borderWidth'));
    this.add('width', this.length('width'));
    this.add('height', this.length('height'));
    this.add('padding', ...padding);
    this.add('margin', ...margin);
    this.add('flexDirection', this.choice('flexDirection', DIRECTIONS));
    this.add('justifyContent', this.choice('justifyContent', JUSTIFICATIONS));
    this.add('alignItems', this.choice('alignItems', [...EDGES, ['stretch', 'stretch']]));
    this.add('gap', this.length('rowGap', 'vertical'), this.length('columnGap', 'horizontal'));
  }

  fill(values: Values, canEditText: boolean): void {
    for (const fill of this.fills) fill(values, canEditText);
  }

  private add(label: BrowserAnnotationLabel, ...fields: HTMLElement[]): void {
    const name = this.labels(label);
    for (const control of fields.flatMap(field => [field, ...field.querySelectorAll('input')])) {
      control.ariaLabel = [name, control.title].filter(Boolean).join(' ');
    }
    this.element.append(create('span', {}, [name]), create('div', { className: 'fields' }, fields));
  }

  private text(): HTMLElement {
    const input = create('input', { type: 'text', maxLength: BrowserAnnotationLimit.MaxCommentLength });
    input.addEventListener('input', () => this.change('text', input.value));
    this.fills.push(({ text = '' }, canEditText) => {
      input.value = text;
      input.disabled = !canEditText;
      input.title = canEditText ? '' : this.labels('complexText');
    });
    return field(input);
  }

  private colour(property: StyleProperty): HTMLElement {
    const swatch = create('input', { type: 'color' });
    const input = create('input', { type: 'text' });
    swatch.addEventListener('input', () => {
      input.value = swatch.value;
      this.change(property, swatch.value);
    });
    input.addEventListener('input', () => {
      if (!CSS.supports('color', input.value)) return;
      swatch.value = toHexColour(input.value);
      this.change(property, input.value);
    });
    this.fills.push(values => {
      input.value = values[property] ?? '';
      swatch.value = toHexColour(input.value);
    });
    return field(swatch, input);
  }

  private opacity(): HTMLElement {
    const input = numberInput(0.1, value => {
      if (value >= 0 && value <= 1) this.change('opacity', value);
    });
    this.fills.push(({ opacity = 1 }) => {
      input.value = String(opacity);
    });
    return field(input);
  }

  private length(property: StyleProperty, side?: BrowserAnnotationLabel): HTMLElement {
    const input = numberInput(1, value => this.change(property, `${value}px`));
    if (side) input.title = this.labels(side);
    this.fills.push(values => {
      const length = values[property] ?? (property === 'rowGap' || property === 'columnGap' ? values.gap : undefined);
      const number = Number.parseFloat(length ?? '');
      input.value = Number.isFinite(number) ? String(Math.round(number * 100) / 100) : '';
    });
    return side ? field(input) : field(input, create('i', {}, ['px']));
  }

  private choice(property: StyleProperty, options: Option[]): HTMLElement {
    const select = create('select');
    select.addEventListener('input', () => this.change(property, select.value));
    this.fills.push(values => {
      const current = values[property];
      const all: Option[] = current ? [[current], ...options] : options;
      const shown = all.filter(([value], index) => all.findIndex(([other]) => other === value) === index);
      select.replaceChildren(
        ...shown.map(([value, label]) => create('option', { value }, [label ? this.labels(label) : value])),
      );
    });
    return select;
  }
}

const plain = (value: string): Option => [value];

const capital = <Side extends string>(side: Side) => (side[0]!.toUpperCase() + side.slice(1)) as Capitalize<Side>;

const field = (...children: HTMLElement[]) => create('div', { className: 'field' }, children);

/** A plain text field, because a page's script can write into a focused number field without being noticed. */
function numberInput(step: number, change: (value: number) => void): HTMLInputElement {
  const input = create('input', { type: 'text', inputMode: 'decimal' });
  const tell = () => {
    const value = Number.parseFloat(input.value);
    if (Number.isFinite(value)) change(value);
  };
  input.addEventListener('input', tell);
  input.addEventListener('keydown', ({ key }) => {
    const steps = { ArrowUp: 1, ArrowDown: -1 }[key];
    if (!steps) return;
    const value = (Number.parseFloat(input.value) || 0) + steps * step;
    input.value = String(Math.round(value * 100) / 100);
    tell();
  });
  return input;
}
