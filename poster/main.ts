import '../ui/kit/look/tokens.css'
import '../ui/kit/look/base.css'
