// The pages beside the text.
export function refreshPreview(): void {}
