// In no screen of the program.
import { Defs } from './defs';

export class ClipPath extends Defs {
  override get elementType(): string {
    return 'clipPath';
  }
}
