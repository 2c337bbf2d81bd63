/** Shows the open board without the frame of the window around it. */
export function setFullscreen(isOn: boolean): void {
  document.querySelector('.window')?.classList.toggle('presenter-fullscreen', isOn);
}
