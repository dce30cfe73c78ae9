import { Color, SRGBColorSpace } from "three";
import { rSeriesLightingPreviewColor } from "../../devices/mechanical-keyboard/r-series-lighting";
import { rgbBytesFromColor } from "../colors";
import type { Effect } from "./effect";

const shown = new Color();

/**
 * Returns the effect for boards of the R Series, whose lighting code calculates the colors. `pace` is the speed on that
 * series' scale.
 */
export function rSeriesEffect(modelKey: string, pace: number): Effect {
  return (place, lights) => {
    const keyColor = lights.keyColors.get(place.index);
    const { color, opacity } = rSeriesLightingPreviewColor({
      modelKey,
      mode: lights.mode,
      index: place.index,
      x: place.logicalX,
      y: place.logicalY,
      time: lights.time,
      brightness: lights.level,
      speed: pace,
      direction: lights.direction,
      rainbow: lights.rainbow,
      solidColor: rgbBytesFromColor(lights.foreground),
      keyColor: keyColor && rgbBytesFromColor(keyColor),
      events: lights.events,
    });
    shown.setRGB(color.r / 255, color.g / 255, color.b / 255, SRGBColorSpace);
    return { color: shown, opacity };
  };
}
