/*
 * Checks the error detail through its whole life: built from loose input, printed as lines of
 * text, and read back from storage.
 */
import { expect, test } from 'vitest';
import { buildCoworkErrorDetail, formatCoworkErrorDetailText, parseCoworkErrorDetail } from './errorDetail';

test('builds the detail of a failed run out of what is known', () => {
  const detail = buildCoworkErrorDetail({
    rawErrorMessage: ' 429 slow down ',
    displayMessage: 'Wait a moment.',
    providerDisplayName: ' Mine ',
    modelSource: 'custom-provider',
    metadata: { httpCode: ' 429 ', provider: 'custom_0', rawErrorPreview: ' ', secret: 'x' },
  });
  // Comparing the JSON text also fixes the order in which the fields are set. The blank preview
  // and the unlisted `secret` must be gone.
  expect(JSON.stringify(detail)).toBe(
    '{"provider":"custom_0","httpCode":"429","modelSource":"custom-provider","providerDisplayName":"Mine","rawErrorMessage":"429 slow down"}',
  );
  // The printed order differs from the stored one, since formatting goes by its own list.
  expect(formatCoworkErrorDetailText(detail!)).toBe(
    'provider: custom_0\nproviderDisplayName: Mine\nmodelSource: custom-provider\nhttpCode: 429\nrawErrorMessage: 429 slow down',
  );
});

test('has no detail when the user has seen everything', () => {
  // Both messages are `x` once trimmed, so the raw one adds nothing. The model source is compared
  // untrimmed here, so its leading space rules it out.
  expect(
    buildCoworkErrorDetail({ rawErrorMessage: 'x ', displayMessage: ' x', modelSource: ' coding-plan' }),
  ).toBeUndefined();
});

// Reading is more lenient than building: ` coding-plan` with its leading space is trimmed and
// accepted.
test.each([
  [null, null],
  [[], null],
  [{ httpCode: 429 }, null],
  [{ modelSource: 'elsewhere', other: 'x' }, null],
  [
    { httpCode: '429 ', modelSource: ' coding-plan' },
    { modelSource: 'coding-plan', httpCode: '429' },
  ],
])('reads %j back as %j', (stored, detail) => {
  expect(parseCoworkErrorDetail(stored)).toEqual(detail);
});
