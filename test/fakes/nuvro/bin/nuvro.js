// Where an installed tool has its entry.
import '../nuvro.js'
