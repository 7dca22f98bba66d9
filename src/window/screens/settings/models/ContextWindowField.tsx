/*
 * Lets the user set a model's context window by slider or by typing. The token count belongs to
 * the parent; the slider works on a position from 0 to 1, and the helper rules convert between the
 * two. Dragging and keys both go through `slideTo`, which snaps to the markers before converting.
 * Typed text is held apart as a draft and reaches the parent once the field is left or Enter is
 * pressed.
 */
import { t } from '@window/services/i18n';
import { CW_DEFAULT, parseContextWindowInput } from '@window/services/providers/modelEntries';
import { TextInput } from '@window/widgets';
import { Slider } from 'radix-ui';
import { type KeyboardEvent, useId, useState } from 'react';
import {
  CW_MARKER_STOPS,
  CW_SLIDER_THUMB_SIZE,
  contextWindowToSlider,
  formatContextWindow,
  sliderThumbCenterPosition,
  sliderToContextWindow,
  snapSliderValue,
} from './rules/contextWindow';

interface ContextWindowFieldProps {
  /** In tokens. Without a value, the known size of the model is used. */
  value?: number;
  /**
   * Is called while the slider moves, not just at the end of a drag.
   */
  onChange(tokens: number): void;
}

/** Must be larger than the snapping distance, or the arrow keys could not leave a marker. */
const KEY_STEP = 0.03;
/**
 * Keys missing here, such as Home and End, are left to the slider itself.
 */
const KEY_STEPS: Partial<Record<string, number>> = {
  ArrowRight: KEY_STEP,
  ArrowUp: KEY_STEP,
  ArrowLeft: -KEY_STEP,
  ArrowDown: -KEY_STEP,
  PageUp: 3 * KEY_STEP,
  PageDown: -3 * KEY_STEP,
};

/** By slider or by typing. */
export function ContextWindowField({ value, onChange }: ContextWindowFieldProps) {
  const labelId = useId();
  // The unfinished input, or undefined while nobody types. Without it each keystroke would be
  // parsed and reformatted under the user's hands.
  const [typed, setTyped] = useState<string>();
  // Places the slider when no value is set. The text field stays empty then and shows the default
  // as its placeholder.
  const shown = value ?? CW_DEFAULT;
  const position = contextWindowToSlider(shown);
  const slideTo = (to: number) => onChange(sliderToContextWindow(snapSliderValue(to)));

  const finishTyping = () => {
    const tokens = typed === undefined ? undefined : parseContextWindowInput(typed);
    // Input that can't be parsed is dropped, and the field goes back to the last value.
    if (tokens !== undefined) onChange(tokens);
    // Clearing the draft also makes the blur after Enter harmless, as there is nothing left to
    // report a second time.
    setTyped(undefined);
  };
  const stepByKey = (event: KeyboardEvent) => {
    const step = KEY_STEPS[event.key];
    if (!step) return;
    // Radix skips its own key handling once the event is prevented. Its step of 0.001 would be
    // added otherwise.
    event.preventDefault();
    // From 0.5, the right arrow aims at 0.53 and Page Down at 0.41, before snapping.
    slideTo(position + step);
  };

  return (
    <div>
      <div className="flex items-center justify-between gap-3">
        <span id={labelId} className="font-medium">
          {t('contextWindow')}
        </span>
        <TextInput
          aria-labelledby={labelId}
          title={t('contextWindowHint')}
          className="w-28! text-right"
          value={typed ?? (value === undefined ? '' : formatContextWindow(value))}
          placeholder={formatContextWindow(CW_DEFAULT)}
          onChange={event => setTyped(event.target.value)}
          onBlur={finishTyping}
          onKeyDown={event => event.key === 'Enter' && finishTyping()}
        />
      </div>
      <Slider.Root
        value={[position]}
        max={1}
        step={0.001}
        onValueChange={([to]) => slideTo(to!)}
        onKeyDown={stepByKey}
        className="relative mt-3 flex h-5 touch-none items-center"
      >
        <Slider.Track className="relative h-1 flex-1 rounded-full bg-text-muted/35">
          <Slider.Range className="absolute h-full rounded-full bg-primary" />
        </Slider.Track>
        <Slider.Thumb
          aria-labelledby={labelId}
          aria-valuetext={formatContextWindow(shown)}
          style={{ width: CW_SLIDER_THUMB_SIZE, height: CW_SLIDER_THUMB_SIZE }}
          className="block rounded-full border-2 border-primary bg-surface-raised"
        />
      </Slider.Root>
      <div aria-hidden="true" className="relative h-5 text-caption text-text-muted">
        {CW_MARKER_STOPS.map(({ label, value: stop }) => (
          <span
            key={label}
            className="absolute -translate-x-1/2"
            style={{ left: sliderThumbCenterPosition(contextWindowToSlider(stop)) }}
          >
            {label}
          </span>
        ))}
      </div>
    </div>
  );
}
